// The items of the page window (dialog 1616).
#pragma once

namespace qm {

enum PageWindowItem {
    kAddPageItem = 1410,
    kDeletePageItem = 1411,
    kInfoItem = 1413,
    kPageItem = 1415,
    kAcrossRulerItem = 1416,
    kAddItem = 1417,
    kDownRulerItem = 1418,
    kDeleteItem = 1419,
    kRotateItem = 1420,
    kFlipUprightItem = 1421,
    kFlipSidewaysItem = 1422,
    kCentreItem = 1423,
    kFitItem = 1424,
    kCropItem = 1425,
    kGuideMovieItem = 1443,
    kTextItem = 1448,
    kToTopItem = 1452,
    kToBottomItem = 1453,
    kDocumentsItem = 1455,
    kDownBarItem = 1467,
    kAcrossBarItem = 1468,
    kZoomItem = 1469,
    kStripItem = 1470,
    kGuideItem = 1493,
    kBordersItem = 1494,
    kAboutItem = 1495,
};

}  // namespace qm
