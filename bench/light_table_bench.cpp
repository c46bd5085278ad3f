// The overview of the light table with many pictures: until their cells stand there, and one notch
// of the mouse wheel, which must not take longer than with few.
#include <benchmark/benchmark.h>

#include "many_pictures.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "windows/lighttable/overview_pane.h"

namespace qm {
namespace {

constexpr int kView = 1, kBar = 2;
constexpr const char* kTemplate = R"(
dialog 90193 "Pictures"
  row
    picture 1 1200x700
    scroll 2 vertical h=700
)";

class OpenView {
 public:
    OpenView()
        : m_window(CreateDialogParam(test::AddTemplate(kTemplate), nullptr, nullptr)),
          view(m_window, kView, ReadKeptTurns) {
        view.SetScrollBarIds(kBar);
        ShowWindow(m_window, SW_SHOW);
    }
    ~OpenView() { DestroyWindow(m_window); }

 private:
    HWND m_window;

 public:
    OverviewPane view;
};

void BM_ShowFolder(benchmark::State& state) {
    const std::string folder = FolderOf(state.range(0));
    OpenView open;
    for (auto _ : state) {
        open.view.SetFolder("/");
        open.view.SetFolder(folder);
        test::Pump();
    }
}

void BM_TurnWheel(benchmark::State& state) {
    OpenView open;
    open.view.SetFolder(FolderOf(state.range(0)));
    test::Pump();
    int step = 0;
    for (auto _ : state) {
        test::Wheel(open.view.Item(), {10, 10}, step++ / 2 % 2 == 0 ? -1 : 1);
        test::Pump();
    }
}

BENCHMARK(BM_ShowFolder)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_TurnWheel)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qm

int main(int argc, char** argv) {
    qm::test::StartOffscreen();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    qm::StopWindows();
}
