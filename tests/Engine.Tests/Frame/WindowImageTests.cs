using Xunit;

namespace Engine.Tests.Frame;

/// <summary>The window shows a blue image of the interface in front of a black background.</summary>
public sealed class WindowImageTests : WorldTest
{
    private const int WINDOW_SIZE = 64;
    private static readonly Color32 mBlack = new(0, 0, 0), mBlue = new(0, 0, 255), mRed = new(255, 0, 0);

    private readonly Camera mCamera = new SceneObject("camera").AddComponent<Camera>();
    private readonly RawImage mImage;
    private readonly Texture mTexture = new(1, 1);

    public WindowImageTests()
    {
        Transform canvas = new SceneObject("canvas", typeof(RectTransform), typeof(Canvas)).Transform;
        mImage = new SceneObject("image", typeof(RectTransform)).AddComponent<RawImage>();
        mImage.Transform.SetParent(canvas, keepWorld: false);
        mImage.Rect.SizeDelta = new(20, 20);
        mTexture.SetPixels([mBlue]);
        mImage.Texture = mTexture;
    }

    protected override HostOptions Options => new() { Window = true, Width = WINDOW_SIZE, Height = WINDOW_SIZE };

    [WindowFact]
    public void The_window_is_drawn_only_in_frames_in_which_something_changes()
    {
        // At first, the window shows a blue image in front of a black background.
        (string Name, Action Change, Color32 ExpectedColor)[] changes =
        [
            ("first frame", () => { }, mBlue),
            ("new pixels", () => mTexture.SetPixels([mRed]), mRed),
            ("new colour", () => mImage.Color = Color.Black, mBlack),
            ("image hidden", () => mImage.SceneObject.SetActive(false), mBlack),
            ("new background", () => mCamera.Background = mRed, mRed),
            ("image shown", () => mImage.SceneObject.SetActive(true), mBlack),
            ("image destroyed", () => EngineObject.Destroy(mImage.SceneObject), mRed),
        ];
        foreach ((string name, Action change, Color32 expectedColor) in changes)
        {
            change();
            Step();
            Assert.False(WindowImage.IsUnchanged, name);
            Assert.Equal(expectedColor, ReadCenter());

            Step(3);
            Assert.True(WindowImage.IsUnchanged, name);
            // Reading the pixels draws the frame first, because it was skipped.
            Assert.Equal(expectedColor, ReadCenter());
        }
    }

    [WindowFact]
    public void The_window_is_drawn_in_every_frame_while_it_shows_something_that_can_move()
    {
        (string Name, Func<EngineObject> Add)[] cases =
        [
            ("an object in front of the camera", AddVisibleObject),
            ("a hook that runs after a camera has drawn", () => mCamera.SceneObject.AddComponent<CameraHook>()),
            ("a hook that can draw into the scene", () => new SceneObject("hook").AddComponent<SceneHook>()),
            ("the image of another camera", () => mImage.Texture = new RenderTexture(4, 4)),
        ];
        foreach ((string name, Func<EngineObject> add) in cases)
        {
            EngineObject added = add();
            Step(3);
            Assert.False(WindowImage.IsUnchanged, name);

            EngineObject.DestroyNow(added);
            Step(3);
            Assert.True(WindowImage.IsUnchanged, name);
        }
    }

    private static SceneObject AddVisibleObject()
    {
        var added = new SceneObject("visible");
        added.Transform.Position = new(0, 0, 5);
        added.AddComponent<MeshRenderer>();
        return added;
    }

    private static Color32 ReadCenter() => Screen.ReadPixels()[WINDOW_SIZE / 2 * WINDOW_SIZE + WINDOW_SIZE / 2];

    private sealed class SceneHook : Behaviour
    {
        protected internal override void OnAfterScene(Camera camera) { }
    }

    private sealed class CameraHook : Behaviour
    {
        protected internal override void OnAfterRender(Camera camera) { }
    }
}
