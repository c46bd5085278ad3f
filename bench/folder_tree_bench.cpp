// Folder trees over folders of many pictures: opening one beside the plain listing of its pictures,
// and drawing and stepping through many rows beside few.
#include <benchmark/benchmark.h>

#include "engine/formats/picture_folder.h"
#include "engine/lighttable/folder_rows.h"
#include "many_pictures.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "windows/kit/panes/folder_tree.h"

namespace qm {
namespace {

// Times work on a folder of many empty picture files: listing it, expanding it as a row of a tree,
// and drawing and stepping through a tree in a window. BM_ExpandFolder drives FolderRows without a
// window, while OpenTree puts a FolderTreeView into a dialog for the last two. FolderOf is called
// before each timed loop, so making the files isn't measured. StartOffscreen has to run in main
// before a benchmark opens a window.
constexpr int kTree = 1, kBar = 2;
// The numbers of the picture and the scroll bar must agree with kTree and kBar.
constexpr const char* kTemplate = R"(
dialog 90192 "Folders"
  row
    picture 1 300x400
    scroll 2 vertical h=400
)";

void BM_ListPictures(benchmark::State& state) {
    const std::string folder = FolderOf(state.range(0)) + "/";
    for (auto _ : state) {
        benchmark::DoNotOptimize(ListSupportedFiles(folder, static_cast<size_t>(state.range(0))));
    }
}

void BM_ExpandFolder(benchmark::State& state) {
    const std::string folder = FolderOf(state.range(0));
    // Level 0 is answered with the one folder, without reading the disk; deeper levels are really
    // listed.
    FolderRows rows([&](const std::string& path, int level) {
        return level > 0 ? ListFolderNodes(path, level, {})
                         : std::vector<FolderNode>{{.path = folder, .name = "folder"}};
    });
    for (auto _ : state) {
        // Each pass builds the rows anew, so that Expand meets a closed folder.
        rows.Rebuild("/");
        rows.Expand(0);
    }
}

class OpenTree {
 public:
    explicit OpenTree(int64_t count)
        : m_window(CreateDialogParam(test::AddTemplate(kTemplate), nullptr, nullptr)),
          tree({.parent = m_window, .item = kTree, .scrollBar = kBar}) {
        ShowWindow(m_window, SW_SHOW);
        tree.SetRootPath(FolderOf(count));
        tree.Rebuild();
        tree.OnKeyDown(VK_DOWN);
        test::Pump();
    }
    // Runs before the members are destroyed, so the window goes first and the tree after it.
    ~OpenTree() { DestroyWindow(m_window); }
    void Draw() {
        const HDC dc = GetDC(GetDlgItem(m_window, kTree));
        tree.Draw(dc);
        ReleaseDC(GetDlgItem(m_window, kTree), dc);
    }

 private:
    // Stands before the tree because members are initialised in order of declaration, and the tree
    // is given this window.
    HWND m_window;

 public:
    FolderTreeView tree;
};

void BM_DrawTree(benchmark::State& state) {
    OpenTree open(state.range(0));
    for (auto _ : state) open.Draw();
}

void BM_KeyStep(benchmark::State& state) {
    OpenTree open(state.range(0));
    int step = 0;
    // Steps 0 to 99 go down, 100 to 199 go up again, and so on, so the selection wanders over
    // about 100 rows and doesn't get stuck at the end.
    for (auto _ : state) open.tree.OnKeyDown(step++ / 100 % 2 == 0 ? VK_DOWN : VK_UP);
}

BENCHMARK(BM_ListPictures)->Arg(20000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_ExpandFolder)->Arg(20000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_DrawTree)->Arg(200)->Arg(20000)->Unit(benchmark::kMicrosecond);
BENCHMARK(BM_KeyStep)->Arg(200)->Arg(20000)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace qm

int main(int argc, char** argv) {
    qm::test::StartOffscreen();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    qm::StopWindows();
}
