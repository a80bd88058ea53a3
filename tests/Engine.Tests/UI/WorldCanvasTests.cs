using Xunit;

namespace Engine.Tests.UI;

/// <summary>Canvases in the modes World and Camera are drawn together with the scene.</summary>
public sealed class WorldCanvasTests : PictureTest
{
    [WindowFact]
    public void Canvases_in_the_world_and_in_front_of_the_camera_look_as_stored()
    {
        Graphics.Valley.Build();
        Font font = new Skin().TextFont;
        Camera camera = Camera.Main!;

        // A sign that stands in the valley, turned a little to the side.
        Canvas sign = CreateCanvas(CanvasMode.World, "背包 Pack");
        var rect = (RectTransform)sign.Transform;
        rect.SizeDelta = new Vector2(200, 60);
        rect.LocalScale = new Vector3(0.02f);
        sign.ScaleFactor = 2;
        rect.Position = camera.Transform.Position + camera.Transform.Forward * 9 + camera.Transform.Right * 2;
        rect.Rotation = camera.Transform.Rotation * Angles.ToRotation(new Vector3(0, 35, 0));

        // A label in the upper left corner of the camera's image.
        Canvas cameraCanvas = CreateCanvas(CanvasMode.Camera, "设置 Settings");
        cameraCanvas.PlaneDistance = 5;
        var label = (RectTransform)cameraCanvas.Transform.GetChild(0);
        label.AnchorMin = new Vector2(0.02f, 0.8f);
        label.AnchorMax = new Vector2(0.4f, 0.96f);
        Step(3);
        Pictures.Compare("canvases");

        Canvas CreateCanvas(CanvasMode mode, string title)
        {
            var canvas = new SceneObject("Canvas", typeof(Canvas)).GetComponent<Canvas>()!;
            canvas.Mode = mode;
            Image ground = AddStretched<Image>(canvas);
            ground.Color = Skin.Ink with { A = 0.85f };
            Text text = AddStretched<Text>(ground);
            text.Value = title;
            text.Font = font;
            text.FontSize = 26;
            text.Align = TextAlign.MiddleCenter;
            text.Color = Skin.Parchment;
            return canvas;
        }
    }

    /// <summary>Creates a graphic that fills its parent.</summary>
    private static T AddStretched<T>(Component parent) where T : Graphic
    {
        T part = new SceneObject(typeof(T).Name, typeof(T)).GetComponent<T>()!;
        part.Rect.SetParent(parent.Transform, keepWorld: false);
        part.Rect.AnchorMin = Vector2.Zero;
        part.Rect.AnchorMax = Vector2.One;
        part.Rect.SizeDelta = Vector2.Zero;
        return part;
    }
}
