using Xunit;

namespace Engine.Tests.Frame;

/// <summary>A window with a blue sheet of interface over a black ground.</summary>
public sealed class StillPictureTests : WorldTest
{
    private static readonly Color32 mBlue = new(0, 0, 255), mRed = new(255, 0, 0);

    private readonly Camera mCamera = new SceneObject("camera").AddComponent<Camera>();
    private readonly RawImage mSheet;
    private readonly Texture mTexture = new(1, 1);

    public StillPictureTests()
    {
        Transform canvas = new SceneObject("canvas", typeof(RectTransform), typeof(Canvas)).Transform;
        mSheet = new SceneObject("sheet", typeof(RectTransform)).AddComponent<RawImage>();
        mSheet.Transform.SetParent(canvas, keepWorld: false);
        mSheet.Rect.SizeDelta = new(20, 20);
        mTexture.SetPixels([mBlue]);
        mSheet.Texture = mTexture;
    }

    protected override HostOptions Options => new() { Window = true, Width = 64, Height = 64 };

    [WindowFact]
    public void Interface_that_stands_still_is_drawn_once_and_what_changes_is_seen_at_once()
    {
        (string Name, Action Change, Color32 Seen)[] changes =
        [
            ("first", () => { }, mBlue),
            ("pixels", () => mTexture.SetPixels([mRed]), mRed),
            ("colour", () => mSheet.Color = Color.Black, new(0, 0, 0)),
            ("hidden", () => mSheet.SceneObject.SetActive(false), new(0, 0, 0)),
            ("background", () => mCamera.Background = mRed, mRed),
            ("shown", () => mSheet.SceneObject.SetActive(true), new(0, 0, 0)),
            ("gone", () => EngineObject.Destroy(mSheet.SceneObject), mRed),
        ];
        foreach ((string name, Action change, Color32 seen) in changes)
        {
            change();
            Step();
            Assert.False(WindowImage.IsUnchanged, name);
            Assert.Equal(seen, Center());
            // Looking at a picture has it drawn to the end.
            Step(3);
            Assert.True(WindowImage.IsUnchanged, name);
            Assert.Equal(seen, Center());
        }
    }

    [WindowFact]
    public void What_may_move_is_drawn_in_every_frame()
    {
        (string Name, Func<EngineObject> Add)[] movers =
        [
            ("a thing in view", AddThing),
            ("a hook that draws", () => mCamera.SceneObject.AddComponent<Hook>()),
            ("lines", () => new SceneObject("lines").AddComponent<Lines>()),
            ("a preview", () => mSheet.Texture = new RenderTexture(4, 4)),
        ];
        foreach ((string name, Func<EngineObject> add) in movers)
        {
            EngineObject mover = add();
            Step(3);
            Assert.False(WindowImage.IsUnchanged, name);
            EngineObject.DestroyNow(mover);
            Step(3);
            Assert.True(WindowImage.IsUnchanged, name);
        }
    }

    private static SceneObject AddThing()
    {
        var thing = new SceneObject("thing");
        thing.Transform.Position = new(0, 0, 5);
        thing.AddComponent<MeshRenderer>();
        return thing;
    }

    private static Color32 Center() => Screen.ReadPixels()[32 * 64 + 32];

    private sealed class Lines : Behaviour
    {
        protected internal override void OnAfterScene(Camera camera) { }
    }

    private sealed class Hook : Behaviour
    {
        protected internal override void OnAfterRender(Camera camera) { }
    }
}
