using System.Collections;
using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

/// <summary>Lines around an entity, as those who build the game see them.</summary>
public sealed class DebugDrawTests : StageTest
{
    private static readonly Color32 mGreen = new(0, 255, 0, 255), mRed = new(255, 0, 0, 255), mWhite = new(255, 255, 255, 255);

    private readonly KxDebugDraw mLines;

    protected override HostOptions Options => base.Options with { Window = true, Width = 320, Height = 180 };

    public DebugDrawTests()
    {
        var eye = new SceneObject("eye", typeof(Camera)) { Tag = "MainCamera" };
        eye.GetComponent<Camera>()!.Background = new Color(0, 0, 0.5f, 1);
        mLines = CreateComponent(new KxDebugDraw(), new KxListener());
    }

    /// <summary>The server's way is green, the one that it went here red.</summary>
    [WindowFact]
    public void Ways_are_seen_for_a_second()
    {
        mLines.SetServerDrawLineData([new(-1, 1, 5)]);
        mLines.AddLocalDrawLineVert(new(-1, -1, 5));
        Assert.Equal((0, 0), Draw(mLines.DrawPathLine));
        mLines.SetServerDrawLineData([new(-1, 1, 5), new(1, 1, 5)]);
        mLines.AddLocalDrawLineVert(new(1, -1, 5));
        (int green, int red) = Draw(mLines.DrawPathLine);
        Assert.True(green > 20 && red > 20, $"{green} green and {red} red pixels");
        double start = Time.ExactNow;
        Until(() => Count(mGreen) == 0, "its end");
        Assert.InRange(Time.ExactNow - start, 0.8, 1.2);

        mLines.Destroy();
        (green, red) = Draw(mLines.DrawPathLine);
        Assert.True(green > 20 && red == 0, "only what it went here is forgotten");

        (int, int) Draw(Action draw)
        {
            InFrames(draw);
            return (Count(mGreen), Count(mRed));
        }
    }

    [WindowFact]
    public void A_box_has_eight_corners_and_is_seen_for_a_frame()
    {
        mLines.SetDrawBoxData(new Vector3[7]);
        InFrames(mLines.DrawBox);
        Assert.Equal(0, Count(mWhite));
        mLines.DrawBound(new Bounds(new(0, 0, 5), new(1, 1, 1)));
        InFrames(mLines.DrawBox);
        Assert.True(Count(mWhite) > 100);
        Step(2);
        Assert.Equal(0, Count(mWhite));
    }

    /// <summary>Those who draw such lines do so in each frame.</summary>
    private void InFrames(Action draw)
    {
        Run(Steps());

        IEnumerator Steps()
        {
            for (int i = 0; i < 3; i++)
            {
                yield return null;
                draw();
            }
        }
    }

    private static int Count(Color32 color) => Screen.ReadPixels().Count(pixel => pixel == color);
}
