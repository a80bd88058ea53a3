using System.Collections;
using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

/// <summary>The lines around an entity that developers can show.</summary>
public sealed class DebugDrawTests : StageTest
{
    /// <summary>The colour of the entity's path on the server.</summary>
    private static readonly Color32 mGreen = new(0, 255, 0, 255);
    /// <summary>The colour of the entity's path on this client.</summary>
    private static readonly Color32 mRed = new(255, 0, 0, 255);
    /// <summary>The colour of boxes.</summary>
    private static readonly Color32 mWhite = new(255, 255, 255, 255);

    private readonly KxDebugDraw mLines;

    protected override HostOptions Options => base.Options with { Window = true, Width = 320, Height = 180 };

    public DebugDrawTests()
    {
        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        camera.GetComponent<Camera>()!.Background = new Color(0, 0, 0.5f, 1);
        mLines = CreateComponent(new KxDebugDraw(), new KxListener());
    }

    [WindowFact]
    public void Paths_are_visible_for_a_second()
    {
        // A path with a single point has no line.
        mLines.SetServerDrawLineData([new(-1, 1, 5)]);
        mLines.AddLocalDrawLineVert(new(-1, -1, 5));
        DrawInFrames(mLines.DrawPathLine);
        Assert.Equal(0, CountPixels(mGreen));
        Assert.Equal(0, CountPixels(mRed));

        mLines.SetServerDrawLineData([new(-1, 1, 5), new(1, 1, 5)]);
        mLines.AddLocalDrawLineVert(new(1, -1, 5));
        DrawInFrames(mLines.DrawPathLine);
        Assert.True(CountPixels(mGreen) > 20);
        Assert.True(CountPixels(mRed) > 20);

        double start = Time.ExactNow;
        Until(() => CountPixels(mGreen) == 0, "the end of the line");
        Assert.InRange(Time.ExactNow - start, 0.8, 1.2);

        // The end of the owner removes only the path on this client.
        mLines.Destroy();
        DrawInFrames(mLines.DrawPathLine);
        Assert.True(CountPixels(mGreen) > 20);
        Assert.Equal(0, CountPixels(mRed));
    }

    [WindowFact]
    public void A_box_has_eight_corners_and_is_visible_for_a_frame()
    {
        mLines.SetDrawBoxData(new Vector3[7]);
        DrawInFrames(mLines.DrawBox);
        Assert.Equal(0, CountPixels(mWhite));

        mLines.DrawBound(new Bounds(new(0, 0, 5), new(1, 1, 1)));
        DrawInFrames(mLines.DrawBox);
        Assert.True(CountPixels(mWhite) > 100);

        Step(2);
        Assert.Equal(0, CountPixels(mWhite));
    }

    /// <summary>Draws in three successive frames, because lines are drawn again in each frame.</summary>
    private void DrawInFrames(Action draw)
    {
        Run(DrawThreeTimes());

        IEnumerator DrawThreeTimes()
        {
            for (int i = 0; i < 3; i++)
            {
                yield return null;
                draw();
            }
        }
    }

    private static int CountPixels(Color32 color) => Screen.ReadPixels().Count(pixel => pixel == color);
}
