namespace Engine.Tests.UI;

/// <summary>Latin and Chinese text in the sizes that interfaces use, with tags, wrapping and every alignment.</summary>
internal static class TextSamples
{
    public static void Build(Font font)
    {
        var canvas = new SceneObject("Canvas", typeof(Canvas), typeof(CanvasScaler));
        Add<Image>(canvas, 0, 0, 1136, 640).Color = Skin.Night;
        int y = 16;
        foreach (int size in (int[])[16, 18, 20, 24, 28, 36, 48])
        {
            Write(canvas, font, 24, y, 1088, size * 1.3f, size, $"{size} 云端之上的山谷 The valley above the clouds");
            y += (int)(size * 1.35f) + 4;
        }
        Write(canvas, font, 24, y, 1088, 32, 20, "<b>粗体 Bold</b>  <i>斜体 Italic</i>  <color=#E0B15A>金色 Gold</color>  "
            + "<size=28>大字 Large</size>  <b><i>Both</i></b>  1 < 2 & <3  AVATAR To Wa");
        SceneObject box = Panel(canvas, 24, y + 56, 528, 240);
        Write(box, font, 16, 12, 496, 216, 18, "云海之上的凯斯特伦高地，梯田层层叠叠，落叶松林环绕着有城墙的集镇。（风筝与旗帜）在风中飘扬——“你好，旅行者！”"
            + "\nA walled market town, larch woods, kites and banners in the wind: "
            + "lines end between words, and a hyphen-ated one may end there.");
        box = Panel(canvas, 584, y + 56, 528, 240);
        foreach (TextAlign align in Enum.GetValues<TextAlign>())
            Write(box, font, 16, 12, 496, 216, 18, $"对齐\n{align}").Align = align;
    }

    private static SceneObject Panel(SceneObject canvas, float x, float y, float width, float height)
    {
        Image panel = Add<Image>(canvas, x, y, width, height);
        panel.Color = Skin.Ink;
        return panel.SceneObject;
    }

    private static Text Write(SceneObject parent, Font font, float x, float y, float width, float height, int size,
        string value)
    {
        Text text = Add<Text>(parent, x, y, width, height);
        (text.Value, text.Font, text.FontSize, text.Color) = (value, font, size, Skin.Parchment);
        return text;
    }

    private static T Add<T>(SceneObject parent, float x, float y, float width, float height) where T : Component
    {
        var element = new SceneObject(typeof(T).Name, typeof(RectTransform));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(parent.Transform, false);
        rect.AnchorMin = rect.AnchorMax = rect.Pivot = new Vector2(0, 1);
        (rect.AnchoredPosition, rect.SizeDelta) = (new Vector2(x, -y), new Vector2(width, height));
        return element.AddComponent<T>();
    }
}
