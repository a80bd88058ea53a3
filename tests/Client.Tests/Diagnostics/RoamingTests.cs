using System.Numerics;
using Engine;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Tests the controls with which developers look around in a scene without a hero.</summary>
public sealed class RoamingTests : WorldTest
{
    private const int RIGHT_BUTTON = 1;
    private const float GROUND_SIZE = 20;
    /// <summary>The camera's default height above the point that it looks at.</summary>
    private const float CAMERA_HEIGHT = 12;
    private const float PITCH_IN_DEGREES = 38;
    /// <summary>The horizontal distance at which the camera looks down with the default pitch.</summary>
    private static readonly float mCameraDistance = CAMERA_HEIGHT / MathF.Tan(float.DegreesToRadians(PITCH_IN_DEGREES));

    private readonly Transform mCamera;
    private readonly SceneRoamingController mController;

    public RoamingTests()
    {
        Ground.Create(GROUND_SIZE);
        mCamera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.Transform;
        mController = new SceneObject("walker", typeof(NavAgent)).AddComponent<SceneRoamingController>();
        Step();
    }

    private Vector3 Position => mController.Transform.Position;

    [Fact]
    public void The_camera_is_above_and_behind_the_object()
    {
        // By default, the camera looks at a point one metre above the object.
        AssertIsNear(new(0, 1 + CAMERA_HEIGHT, -mCameraDistance), mCamera.Position);
        Assert.Equal(PITCH_IN_DEGREES, mCamera.EulerAngles.X, 0.01f);
        Assert.Equal(28, mCamera.SceneObject.GetComponent<Camera>()!.FieldOfView);
    }

    [Fact]
    public void The_camera_can_look_from_another_side_at_another_point()
    {
        mController.cameraParams.yawAngle = 90;
        mController.cameraParams.offset = new(2, 0, 3);
        Step();

        AssertIsNear(new(2 + mCameraDistance, CAMERA_HEIGHT, 3), mCamera.Position);
        Assert.True(mCamera.Forward.X < -0.7f);
    }

    /// <summary>
    /// W moves the object in the direction of the camera, which looks along z, or along -x with a yaw of 90 degrees.
    /// Opposite keys cancel each other out.
    /// </summary>
    [Theory]
    [InlineData("W", 0, 0, 1)]
    [InlineData("WD", 0, 0.7071f, 0.7071f)]
    [InlineData("W", 90, -1, 0)]
    [InlineData("WS", 0, 0, 0)]
    [InlineData("WSA", 0, -1, 0)]
    public void Keys_move_the_object_with_the_same_speed_in_each_direction(string keys, float yaw, float directionX, float directionZ)
    {
        const float SPEED = 10, SECONDS = 0.5f;
        mController.cameraParams.yawAngle = yaw;
        Step();

        SetKeysPressed(keys, isPressed: true);
        Step(5, SECONDS / 5);
        // The object makes its last step in the frame after the keys are released.
        SetKeysPressed(keys, isPressed: false);
        Step(2, 0.1f);

        var direction = new Vector3(directionX, 0, directionZ);
        AssertIsNear(direction * SPEED * SECONDS, Position);
        if (direction != default)
            AssertIsNear(direction, mController.Transform.Forward);
    }

    [Fact]
    public void The_object_stops_at_the_edge_of_the_ground()
    {
        Input.Simulate.Press(Key.S, true);
        Step(40, 0.1f);

        AssertIsNear(new(0, 0, -GROUND_SIZE), Position);
    }

    [Fact]
    public void The_mouse_turns_the_camera_by_one_degree_for_ten_pixels()
    {
        // The mouse starts at the position 0.
        Input.Simulate.Button(RIGHT_BUTTON, true);
        Step();
        MoveMouseTo(100);
        Assert.Equal(-10, mController.cameraParams.yawAngle, 3);

        // At 3800 pixels, the camera has turned by -380 degrees. Without the full turn, this is -20.
        MoveMouseTo(3800);
        Assert.Equal(-20, mController.cameraParams.yawAngle, 3);

        // Without the button, the mouse has no effect.
        Input.Simulate.Button(RIGHT_BUTTON, false);
        Step();
        MoveMouseTo(0);
        Assert.Equal(-20, mController.cameraParams.yawAngle, 3);
    }

    [Fact]
    public void The_camera_ignores_the_mouse_until_the_window_has_the_focus_again()
    {
        Input.Simulate.Button(RIGHT_BUTTON, true);
        Step();
        Input.Simulate.Focus(false);
        Step(2);

        // The mouse has entered the window at another position.
        Input.Simulate.Focus(true);
        MoveMouseTo(500);
        Assert.Equal(0, mController.cameraParams.yawAngle, 3);

        // From now on, the camera turns by a degree for ten pixels again.
        MoveMouseTo(500 + 100);
        Assert.Equal(-10, mController.cameraParams.yawAngle, 3);
    }

    /// <summary>Five steps of the wheel lower the camera by a metre. Its height is always from 2 to 100 metres.</summary>
    [Theory]
    [InlineData(5, CAMERA_HEIGHT - 1)]
    [InlineData(1000, 2)]
    [InlineData(-1000, 100)]
    public void The_mouse_wheel_changes_the_height_of_the_camera_within_limits(float wheelMovement, float expectedHeight)
    {
        Input.Simulate.Wheel(new(0, wheelMovement));
        Step();

        Assert.Equal(expectedHeight, mController.cameraParams.viewDistance, 3);
    }

    [Fact]
    public void Without_a_navigation_agent_the_component_logs_an_error_and_is_disabled()
    {
        ExpectErrors("needs a NavAgent");
        SceneRoamingController controller = new SceneObject("walker without agent").AddComponent<SceneRoamingController>();

        Step(2);

        Assert.False(controller.Enabled);
    }

    private static void SetKeysPressed(string keys, bool isPressed)
    {
        foreach (char key in keys)
            Input.Simulate.Press(Enum.Parse<Key>($"{key}"), isPressed);
    }

    /// <summary>Moves the mouse to a horizontal position, and runs a frame.</summary>
    private void MoveMouseTo(float x)
    {
        Input.Simulate.Mouse(new(x, 0));
        Step();
    }

    private static void AssertIsNear(Vector3 expected, Vector3 actual) =>
        Assert.True(Vector3.Distance(expected, actual) < 0.02f, $"expected {expected}, but was {actual}");
}
