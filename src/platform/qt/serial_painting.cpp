// Keeps Qt from painting with several threads. Its painter waits for them with a semaphore, which
// in Qt 6.4 loses a wake-up now and then (once in some 100,000 times on a busy machine): the
// program then stood still for ever in the middle of drawing a progress bar. Qt 6.8 waits in the
// same way. Qt paints alone when the thread belongs to its pool, which it asks here: programs find
// this function before Qt's own, because Qt is loaded after this library, which needs it.
#include <QThreadPool>

bool QThreadPool::contains(const QThread*) const { return true; }
