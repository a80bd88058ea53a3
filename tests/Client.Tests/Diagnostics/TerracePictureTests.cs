using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Diagnostics;

/// <summary>The scene in which those who build the game see what isn't a test case.</summary>
public sealed class TerracePictureTests : PictureTest
{
    protected override HostOptions Options => base.Options with { Window = true, Width = 568, Height = 320 };

    [WindowFact]
    public void The_terrace_shows_all_of_its_stations()
    {
        OpenBundles("resources_ui_skin", "scene_tryout");
        Scenes.Load("tryout");
        Step(2, 0);
        Step(3);
        Compare("terrace");
    }
}
