using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Tests the scene that shows developers all debug components that aren't test cases.</summary>
public sealed class TerracePictureTests : PictureTest
{
    protected override HostOptions Options => base.Options with { Window = true, Width = 568, Height = 320 };

    [WindowFact]
    public void The_scene_for_developers_looks_as_in_the_stored_picture()
    {
        OpenBundles("resources_ui_skin", "scene_tryout");
        Scenes.Load("tryout");
        // Load the scene before any time passes in it.
        Step(frames: 2, seconds: 0);
        Step(3);

        Compare("terrace");
    }
}
