using System.Numerics;
using Engine;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Somebody who looks around without a hero.</summary>
public sealed class RoamingTests : WorldTest
{
    private const int RIGHT = 1;

    private readonly Transform mView;
    private readonly SceneRoamingController mWalker;

    public RoamingTests()
    {
        Ground.Create(20);
        mView = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.Transform;
        mWalker = new SceneObject("walker", typeof(NavAgent)).AddComponent<SceneRoamingController>();
        Step();
    }

    private Vector3 Place => mWalker.Transform.Position;

    [Fact]
    public void The_camera_stands_above_and_behind()
    {
        Near(new(0, 13, -15.359f), mView.Position);
        Assert.Equal((38f, 28f), (MathF.Round(mView.EulerAngles.X, 2), mView.SceneObject.GetComponent<Camera>()!.FieldOfView));
        mWalker.cameraParams.yawAngle = 90;
        mWalker.cameraParams.offset = new(2, 0, 3);
        Step();
        Near(new(2 + 15.359f, 12, 3), mView.Position);
        Assert.True(mView.Forward.X < -0.7f);
    }

    /// <summary>Ahead is where the camera looks; opposite keys cancel each other.</summary>
    [Theory]
    [InlineData("W", 0, 0, 1)]
    [InlineData("WD", 0, 0.7071f, 0.7071f)]
    [InlineData("W", 90, -1, 0)]
    [InlineData("WS", 0, 0, 0)]
    [InlineData("WSA", 0, -1, 0)]
    public void Keys_walk_at_one_speed_whichever_way(string keys, float yaw, float x, float z)
    {
        mWalker.cameraParams.yawAngle = yaw;
        Step();
        foreach (char key in keys)
            Input.Simulate.Press(Enum.Parse<Key>($"{key}"), true);
        Step(5, 0.1f);
        // The last step reaches the object with the next frame.
        foreach (char key in keys)
            Input.Simulate.Press(Enum.Parse<Key>($"{key}"), false);
        Step(2, 0.1f);
        Near(new Vector3(x, 0, z) * 5, Place);
        if (x != 0 || z != 0)
            Near(new(x, 0, z), mWalker.Transform.Forward);
    }

    [Fact]
    public void Nobody_walks_off_the_ground()
    {
        Input.Simulate.Press(Key.S, true);
        Step(40, 0.1f);
        Near(new(0, 0, -20), Place);
    }

    [Fact]
    public void The_mouse_turns_the_camera_but_not_on_its_way_back_to_the_window()
    {
        Input.Simulate.Button(RIGHT, true);
        Step();
        Move(100);
        Assert.Equal(-10, mWalker.cameraParams.yawAngle, 3);
        Input.Simulate.Focus(false);
        Step(2);
        Input.Simulate.Focus(true);
        Move(500);
        Assert.Equal(-10, mWalker.cameraParams.yawAngle, 3);
        Move(4200);
        Assert.Equal((-10 - 370) % 360, mWalker.cameraParams.yawAngle, 3);
        Input.Simulate.Button(RIGHT, false);
        Step();
        Move(0);
        Assert.Equal(-20, mWalker.cameraParams.yawAngle, 3);

        foreach ((float turn, float height) in ((float, float)[])[(5, 11), (1000, 2), (-1000, 100)])
        {
            Input.Simulate.Wheel(new(0, turn));
            Step();
            Assert.Equal(height, mWalker.cameraParams.viewDistance, 3);
        }
    }

    [Fact]
    public void Without_an_agent_it_says_so_and_rests()
    {
        ExpectErrors("needs a NavAgent");
        SceneRoamingController lost = new SceneObject("lost").AddComponent<SceneRoamingController>();
        Step(2);
        Assert.False(lost.Enabled);
    }

    private void Move(float x)
    {
        Input.Simulate.Mouse(new(x, 0));
        Step();
    }

    private static void Near(Vector3 wanted, Vector3 place) =>
        Assert.True(Vector3.Distance(wanted, place) < 0.02f, $"{place}, not {wanted}");
}
