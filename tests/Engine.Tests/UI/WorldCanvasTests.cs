using Xunit;

namespace Engine.Tests.UI;

/// <summary>Canvases that stand in the world or before a camera are drawn with the scene.</summary>
public sealed class WorldCanvasTests : PictureTest
{
    [WindowFact]
    public void A_sign_in_the_valley_and_a_page_before_the_camera()
    {
        Graphics.Valley.Build();
        Font font = new Skin().TextFont;
        Camera camera = Camera.Main!;

        Canvas sign = Page(CanvasMode.World, "背包 Pack");
        var rect = (RectTransform)sign.Transform;
        rect.SizeDelta = new Vector2(200, 60);
        rect.LocalScale = new Vector3(0.02f);
        sign.ScaleFactor = 2;
        rect.Position = camera.Transform.Position + camera.Transform.Forward * 9 + camera.Transform.Right * 2;
        rect.Rotation = camera.Transform.Rotation * Angles.ToRotation(new Vector3(0, 35, 0));

        Canvas page = Page(CanvasMode.Camera, "设置 Settings");
        page.PlaneDistance = 5;
        var label = (RectTransform)page.Transform.GetChild(0);
        (label.AnchorMin, label.AnchorMax) = (new Vector2(0.02f, 0.8f), new Vector2(0.4f, 0.96f));
        Step(3);
        Pictures.Compare("canvases");

        Canvas Page(CanvasMode mode, string title)
        {
            var canvas = new SceneObject("Canvas", typeof(Canvas)).GetComponent<Canvas>()!;
            canvas.Mode = mode;
            Image ground = Fill<Image>(canvas);
            ground.Color = Skin.Ink with { A = 0.85f };
            Text text = Fill<Text>(ground);
            (text.Value, text.Font, text.FontSize) = (title, font, 26);
            (text.Align, text.Color) = (TextAlign.MiddleCenter, Skin.Parchment);
            return canvas;
        }
    }

    private static T Fill<T>(Component parent) where T : Graphic
    {
        T part = new SceneObject(typeof(T).Name, typeof(T)).GetComponent<T>()!;
        part.Rect.SetParent(parent.Transform, false);
        (part.Rect.AnchorMin, part.Rect.AnchorMax, part.Rect.SizeDelta) = (Vector2.Zero, Vector2.One, Vector2.Zero);
        return part;
    }
}
