namespace Engine.Tests.UI;

/// <summary>Three windows in the game's look that use every control, for pictures.</summary>
internal sealed class Showcase
{
    private readonly Skin mSkin = new();
    private readonly Font? mFont;

    public Showcase(Font? font)
    {
        mFont = font;
        var canvas = new SceneObject("Canvas", typeof(Canvas), typeof(CanvasScaler));
        new SceneObject("EventSystem").AddComponent<EventSystem>();
        Image ground = Stretch<Image>(canvas.Transform);
        ground.Color = Skin.Night;
        AddSettings(AddWindow(canvas, 24, 352, "设置 Settings"));
        AddChat(AddWindow(canvas, 392, 352, "聊天 Chat"));
        AddPack(AddWindow(canvas, 760, 352, "背包 Pack"));
    }

    public InputField Field { get; private set; } = null!;
    public ScrollView Messages { get; private set; } = null!;

    private static T Stretch<T>(Transform parent, float margin = 0) where T : Component
    {
        T part = Place<T>(parent, 0, 0, 0, 0);
        var rect = (RectTransform)part.Transform;
        (rect.AnchorMin, rect.AnchorMax) = (Vector2.Zero, Vector2.One);
        (rect.OffsetMin, rect.OffsetMax) = (new Vector2(margin), new Vector2(-margin));
        return part;
    }

    /// <summary>From the upper left corner, down.</summary>
    private static T Place<T>(Transform parent, float x, float y, float width, float height) where T : Component
    {
        var element = new SceneObject(typeof(T).Name, typeof(RectTransform));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(parent, false);
        rect.AnchorMin = rect.AnchorMax = rect.Pivot = new Vector2(0, 1);
        (rect.AnchoredPosition, rect.SizeDelta) = (new Vector2(x, -y), new Vector2(width, height));
        return element.GetOrAdd<T>();
    }

    private Image Picture(Transform parent, float x, float y, float width, float height, Sprite sprite,
        Color? color = null)
    {
        Image image = Place<Image>(parent, x, y, width, height);
        (image.Sprite, image.Kind, image.Color) = (sprite, ImageKind.Sliced, color ?? Color.White);
        return image;
    }

    private Text Write(Transform parent, float x, float y, float width, float height, string value, int size = 18,
        TextAlign align = TextAlign.MiddleLeft)
    {
        Text text = Place<Text>(parent, x, y, width, height);
        (text.Value, text.FontSize, text.Align, text.Color, text.Font) = (value, size, align, Skin.Parchment, mFont);
        text.RaycastTarget = false;
        return text;
    }

    private Transform AddWindow(SceneObject canvas, float x, float width, string title)
    {
        Transform window = Picture(canvas.Transform, x, 24, width, 592, mSkin.Panel).Transform;
        Write(window, 24, 16, width - 48, 40, title, 26);
        Picture(window, 24, 60, width - 48, 1, mSkin.Plain, Skin.Gold with { A = 0.5f }).Kind = ImageKind.Simple;
        return window;
    }

    private Button AddButton(Transform parent, float x, float y, float width, string label, bool primary)
    {
        (Sprite sprite, Color color) = primary ? (mSkin.Plain, Skin.Gold) : (mSkin.Outlined, Skin.Parchment);
        Image image = Picture(parent, x, y, width, 40, sprite, color);
        Text text = Write(image.Transform, 0, 0, width, 40, label, 18, TextAlign.MiddleCenter);
        if (primary) (text.Color, text.Style) = (Skin.Ink, FontStyle.Bold);
        return image.SceneObject.AddComponent<Button>();
    }

    private void AddSettings(Transform window)
    {
        string[] sounds = ["音乐 Music", "音效 Effects", "语音 Voices"];
        for (int i = 0; i < sounds.Length; i++)
        {
            Write(window, 24, 76 + i * 40, 120, 32, sounds[i]);
            AddSlider(window, 152, 84 + i * 40, 176, 0.8f - i * 0.3f);
        }
        Write(window, 24, 204, 304, 28, "画质 Quality", 16).Color = Skin.Gold;
        RowLayout row = Place<RowLayout>(window, 24, 236, 304, 32);
        (row.Spacing, row.ExpandChildren) = (8, true);
        string[] choices = ["低 Low", "中 Fair", "高 Best"];
        for (int i = 0; i < choices.Length; i++) AddChoice(row, choices[i], i == 1);

        AddCheck(window, 24, 292, "显示名字 Show names", true);
        AddCheck(window, 24, 332, "全屏 Full screen", false);
        AddCheck(window, 24, 372, "垂直同步 Wait for the screen", true).Interactable = false;
        AddButton(window, 24, 468, 304, "恢复默认 Restore defaults", false).Interactable = false;
        AddButton(window, 24, 528, 144, "取消 Cancel", false);
        AddButton(window, 184, 528, 144, "保存 Save", true);
    }

    private void AddSlider(Transform parent, float x, float y, float width, float value)
    {
        Slider slider = Place<Slider>(parent, x, y, width, 16);
        Color faint = Skin.Parchment with { A = 0.2f };
        Transform track = Picture(slider.Transform, 0, 5, width, 6, mSkin.Plain, faint).Transform;
        Image fill = Stretch<Image>(track), handle = Place<Image>(track, 0, 0, 20, 14);
        (fill.Sprite, fill.Kind, fill.Color) = (mSkin.Plain, ImageKind.Sliced, Skin.Gold);
        (handle.Sprite, handle.Color) = (mSkin.Disc, Skin.Parchment);
        handle.Rect.Pivot = new Vector2(0.5f);
        (handle.Rect.AnchorMin, handle.Rect.AnchorMax) = (Vector2.Zero, Vector2.One);
        handle.Rect.AnchoredPosition = Vector2.Zero;
        (slider.Fill, slider.Handle, slider.TargetGraphic) = (fill.Rect, handle.Rect, handle);
        slider.Value = value;
    }

    private void AddChoice(RowLayout row, string label, bool on)
    {
        Image image = Picture(row.Transform, 0, 0, 10, 32, mSkin.Well);
        image.SceneObject.AddComponent<LayoutElement>().FlexibleWidth = 1;
        Image mark = Stretch<Image>(image.Transform);
        (mark.Sprite, mark.Kind, mark.Color) = (mSkin.Outlined, ImageKind.Sliced, Skin.Gold);
        Text text = Stretch<Text>(image.Transform);
        (text.Value, text.FontSize, text.Font) = (label, 16, mFont);
        (text.Align, text.Color) = (TextAlign.MiddleCenter, Skin.Parchment);
        Toggle toggle = image.SceneObject.AddComponent<Toggle>();
        (toggle.Group, toggle.Checkmark, toggle.IsOn) = (row.SceneObject, mark, on);
    }

    private Toggle AddCheck(Transform parent, float x, float y, string label, bool on)
    {
        Image box = Picture(parent, x, y + 4, 24, 24, mSkin.Well);
        Image mark = Picture(box.Transform, 6, 6, 12, 12, mSkin.Plain, Skin.Gold);
        Write(box.Transform, 36, -4, 270, 32, label);
        Toggle toggle = box.SceneObject.AddComponent<Toggle>();
        (toggle.Checkmark, toggle.IsOn) = (mark, on);
        return toggle;
    }

    private void AddChat(Transform window)
    {
        Image view = Picture(window, 24, 76, 304, 436, mSkin.Well);
        RectTransform port = Stretch<RectTransform>(view.Transform, 8);
        port.SceneObject.AddComponent<Mask>();
        ColumnLayout list = Place<ColumnLayout>(port, 0, 0, 276, 10);
        (list.FitHeight, list.ExpandChildren, list.Spacing) = (true, true, 10);
        string[] lines =
        [
            "<color=#E0B15A>系统</color> 欢迎来到凯斯特伦高地！",
            "<color=#8CC6E7>Linnea</color> Has anyone seen my kestrel? It flew off towards the terraces.",
            "<color=#8CC6E7>风之子</color> 在集镇的城墙上，它正看着商人的面包（很认真地看着）。",
            "<color=#8CC6E7>Oskar</color> I'd watch that bread too. <b>Three silver</b> for a loaf!",
            "<color=#E0B15A>系统</color> 获得 <color=#6FA04E>[翠叶长矛]</color> ×1",
            "<color=#8CC6E7>Linnea</color> <i>Got it back.</i> Thanks, 风之子.",
            "<color=#8CC6E7>风之子</color> 别客气。今晚有人一起去风车那边吗？听说那里的符文还没有人读懂。",
            "<color=#8CC6E7>Oskar</color> Count me in. Rope, lamp, and the last of my soup.",
            "<color=#D64545>山谷里出现了暴风！请尽快回到城墙之内。</color>",
        ];
        foreach (string line in lines) Write(list.Transform, 0, 0, 10, 10, line, 18, TextAlign.UpperLeft);
        ScrollBar bar = Place<ScrollBar>(view.Transform, 292, 8, 4, 420);
        Image handle = Stretch<Image>(bar.Transform);
        handle.Color = Skin.Parchment with { A = 0.4f };
        bar.Handle = handle.Rect;
        Messages = view.SceneObject.AddComponent<ScrollView>();
        (Messages.Content, Messages.Viewport, Messages.VerticalBar) = (list.Rect, port, bar);

        Image field = Picture(window, 24, 528, 208, 40, mSkin.Well);
        Field = field.SceneObject.AddComponent<InputField>();
        Field.TextView = Write(field.Transform, 12, 0, 184, 40, "");
        AddButton(window, 244, 528, 84, "发送", true);
    }

    private void AddPack(Transform window)
    {
        AddBar(window, 76, "生命 842 / 1200", 0.7f, Skin.Danger);
        AddBar(window, 108, "法力 310 / 400", 0.775f, Skin.Mana);
        GridLayout grid = Place<GridLayout>(window, 24, 152, 304, 10);
        (grid.CellSize, grid.Spacing, grid.FitHeight) = (new Vector2(68, 68), new Vector2(10.6f, 10.6f), true);
        Color[] colors = [Skin.Leaf, Skin.Terracotta, Skin.Sky, Skin.Gold, Skin.Mana, Skin.Danger];
        for (int i = 0; i < 12; i++)
        {
            Image slot = Picture(grid.Transform, 0, 0, 68, 68, mSkin.Well);
            if (i >= 9) continue;
            Picture(slot.Transform, 12, 8, 44, 44, mSkin.Plain, colors[i % colors.Length]);
            if (i % 3 == 1) AddCoolDown(slot.Transform, 0.15f + i * 0.1f);
            Text count = Write(slot.Transform, 4, 46, 58, 20, $"{i * i + 1}", 16, TextAlign.LowerRight);
            count.Style = FontStyle.Bold;
        }
        Write(window, 24, 400, 304, 100,
            "<b>翠叶长矛</b> <color=#6FA04E>优秀</color>\n攻击 +24    速度 <color=#6FA04E>+6%</color>\n"
            + "<size=16><i>Cut from a larch that lightning struck twice.</i></size>", 18, TextAlign.UpperLeft);
        Text gold = Write(window, 24, 528, 150, 40, "<color=#E0B15A>12 480</color> 金币", 18);
        gold.BestFit = true;
        AddButton(window, 184, 528, 144, "整理 Sort", true);
    }

    private void AddBar(Transform parent, float y, string label, float value, Color color)
    {
        Image ground = Picture(parent, 24, y, 304, 24, mSkin.Well);
        Image fill = Stretch<Image>(ground.Transform, 2);
        (fill.Kind, fill.FillAmount, fill.Color) = (ImageKind.Filled, value, color);
        Write(ground.Transform, 0, 0, 304, 24, label, 16, TextAlign.MiddleCenter);
    }

    private static void AddCoolDown(Transform slot, float left)
    {
        Image shade = Place<Image>(slot, 12, 8, 44, 44);
        (shade.Kind, shade.FillMethod) = (ImageKind.Filled, FillMethod.Radial360);
        (shade.FillAmount, shade.FillReversed) = (left, true);
        shade.Color = Skin.Ink with { A = 0.7f };
    }
}
