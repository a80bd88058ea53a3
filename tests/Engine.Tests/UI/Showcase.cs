namespace Engine.Tests.UI;

/// <summary>Three windows in the game's look that use every control, for pictures.</summary>
internal sealed class Showcase
{
    private readonly Skin mSkin = new();

    public Showcase()
    {
        var canvas = new SceneObject("Canvas", typeof(Canvas), typeof(CanvasScaler));
        new SceneObject("EventSystem").AddComponent<EventSystem>();
        Stretch<Image>(canvas.Transform).Color = Skin.Night;
        AddSettings(AddWindow(canvas, 24, "设置", "Settings"));
        AddChat(AddWindow(canvas, 392, "聊天", "Chat"));
        AddPack(AddWindow(canvas, 760, "背包", "Pack"));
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

    private Image Picture(Transform parent, float x, float y, float width, float height, string sprite)
    {
        Image image = Place<Image>(parent, x, y, width, height);
        (image.Sprite, image.Kind) = (mSkin[sprite], ImageKind.Sliced);
        return image;
    }

    private Text Write(Transform parent, float x, float y, float width, float height, string value, int size = 18,
        TextAlign align = TextAlign.MiddleLeft)
    {
        Text text = Place<Text>(parent, x, y, width, height);
        (text.Value, text.FontSize, text.Align) = (value, size, align);
        (text.Color, text.Font, text.RaycastTarget) = (Skin.Parchment, mSkin.TextFont, false);
        return text;
    }

    private Transform AddWindow(SceneObject canvas, float x, string title, string latin)
    {
        Transform window = Place<RectTransform>(canvas.Transform, x, 24, 352, 592);
        Picture(window, -24, -20, 400, 644, "shadow");
        Picture(window, 0, 0, 352, 592, "panel");
        Write(window, 24, 16, 60, 40, title, 26);
        Write(window, 88, 16, 200, 40, latin, 26).Font = mSkin.TitleFont;
        Picture(window, 304, 20, 32, 32, "close").SceneObject.AddComponent<Button>();
        Picture(window, 24, 56, 304, 8, "divider");
        return window;
    }

    private Button AddButton(Transform parent, float x, float y, float width, string label, string look)
    {
        Image image = Picture(parent, x, y, width, 44, look);
        Text text = Write(image.Transform, 0, -1, width, 44, label, 18, TextAlign.MiddleCenter);
        if (look == "gold")
            (text.Color, text.Style) = (Skin.Ink, FontStyle.Bold);
        Button button = image.SceneObject.AddComponent<Button>();
        (button.HoverSprite, button.PressedSprite) = (mSkin[look + "_over"], mSkin[look + "_pressed"]);
        button.DisabledSprite = mSkin[look + "_disabled"];
        button.HoverColor = button.PressedColor = button.DisabledColor = Color.White;
        return button;
    }

    private void AddSettings(Transform window)
    {
        string[] sounds = ["音乐 Music", "音效 Effects", "语音 Voices"];
        for (int i = 0; i < sounds.Length; i++)
        {
            Write(window, 24, 76 + i * 40, 120, 32, sounds[i]);
            AddSlider(window, 152, 76 + i * 40, 176, 0.8f - i * 0.3f);
        }
        Write(window, 24, 204, 304, 28, "画质 Quality", 16).Color = Skin.Gold;
        RowLayout row = Place<RowLayout>(window, 24, 236, 304, 36);
        (row.Spacing, row.ExpandChildren) = (8, true);
        string[] choices = ["低 Low", "中 Fair", "高 Best"];
        for (int i = 0; i < choices.Length; i++)
            AddChoice(row, choices[i], i == 1);

        AddCheck(window, 24, 296, "显示名字 Show names", true);
        AddCheck(window, 24, 336, "全屏 Full screen", false);
        AddCheck(window, 24, 376, "垂直同步 Wait for the screen", true).Interactable = false;
        AddButton(window, 24, 468, 304, "恢复默认 Restore defaults", "quiet").Interactable = false;
        AddButton(window, 24, 524, 144, "取消 Cancel", "quiet");
        AddButton(window, 184, 524, 144, "保存 Save", "gold");
    }

    private void AddSlider(Transform parent, float x, float y, float width, float value)
    {
        Slider slider = Place<Slider>(parent, x, y, width, 32);
        Transform track = Picture(slider.Transform, 0, 12, width, 8, "slider_track").Transform;
        Image fill = Stretch<Image>(track), handle = Place<Image>(track, 0, 0, 28, 20);
        (fill.Sprite, fill.Kind, handle.Sprite) = (mSkin["slider_fill"], ImageKind.Sliced, mSkin["slider_knob"]);
        handle.Rect.Pivot = new Vector2(0.5f);
        (handle.Rect.AnchorMin, handle.Rect.AnchorMax) = (Vector2.Zero, Vector2.One);
        handle.Rect.AnchoredPosition = Vector2.Zero;
        (slider.Fill, slider.Handle, slider.TargetGraphic) = (fill.Rect, handle.Rect, handle);
        slider.Value = value;
    }

    private void AddChoice(RowLayout row, string label, bool on)
    {
        Image image = Picture(row.Transform, 0, 0, 10, 36, "row");
        image.SceneObject.AddComponent<LayoutElement>().FlexibleWidth = 1;
        Image mark = Stretch<Image>(image.Transform);
        (mark.Sprite, mark.Kind) = (mSkin["row_chosen"], ImageKind.Sliced);
        Text text = Write(image.Transform, 0, 0, 96, 36, label, 16, TextAlign.MiddleCenter);
        (text.Rect.AnchorMin, text.Rect.AnchorMax) = (Vector2.Zero, Vector2.One);
        (text.Rect.OffsetMin, text.Rect.OffsetMax) = (Vector2.Zero, Vector2.Zero);
        Toggle toggle = image.SceneObject.AddComponent<Toggle>();
        (toggle.Group, toggle.Checkmark, toggle.IsOn) = (row.SceneObject, mark, on);
    }

    private Toggle AddCheck(Transform parent, float x, float y, string label, bool on)
    {
        Image box = Picture(parent, x, y + 2, 28, 28, "toggle_off");
        Image mark = Picture(box.Transform, 0, 0, 28, 28, "toggle_on");
        Write(box.Transform, 40, -2, 270, 32, label);
        Toggle toggle = box.SceneObject.AddComponent<Toggle>();
        (toggle.Checkmark, toggle.IsOn) = (mark, on);
        return toggle;
    }

    private void AddChat(Transform window)
    {
        Image view = Picture(window, 24, 76, 304, 432, "inset");
        RectTransform port = Stretch<RectTransform>(view.Transform, 10);
        port.SceneObject.AddComponent<Mask>();
        ColumnLayout list = Place<ColumnLayout>(port, 0, 0, 272, 10);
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
        foreach (string line in lines)
            Write(list.Transform, 0, 0, 10, 10, line, 18, TextAlign.UpperLeft);
        ScrollBar bar = Place<ScrollBar>(view.Transform, 292, 10, 6, 412);
        Image track = Stretch<Image>(bar.Transform), handle = Stretch<Image>(bar.Transform);
        (track.Sprite, track.Kind) = (mSkin["scroll_track"], ImageKind.Sliced);
        (handle.Sprite, handle.Kind) = (mSkin["scroll_thumb"], ImageKind.Sliced);
        (bar.Handle, bar.TargetGraphic) = (handle.Rect, handle);
        Messages = view.SceneObject.AddComponent<ScrollView>();
        (Messages.Content, Messages.Viewport, Messages.VerticalBar) = (list.Rect, port, bar);

        Image field = Picture(window, 24, 524, 208, 44, "field_focus");
        Field = field.SceneObject.AddComponent<InputField>();
        Field.TextView = Write(field.Transform, 14, 0, 180, 44, "");
        AddButton(window, 244, 524, 84, "发送", "gold");
    }

    private void AddPack(Transform window)
    {
        AddBar(window, 76, "生命 842 / 1200", 0.7f, Skin.Danger);
        AddBar(window, 108, "法力 310 / 400", 0.775f, Skin.Mana);
        GridLayout grid = Place<GridLayout>(window, 24, 152, 304, 10);
        (grid.CellSize, grid.Spacing, grid.FitHeight) = (new Vector2(70, 70), new Vector2(8, 8), true);
        string[] icons = ["settings", "picture", "person", "sound", "check"];
        Color[] colors = [Skin.Leaf, Skin.Terracotta, Skin.Sky, Skin.Gold, Skin.Mana, Skin.Danger];
        for (int i = 0; i < 12; i++)
        {
            Image slot = Picture(grid.Transform, 0, 0, 70, 70, "slot");
            if (i >= 9)
                continue;
            Image icon = Picture(slot.Transform, 15, 10, 40, 40, icons[i % icons.Length]);
            icon.Color = colors[i % colors.Length];
            if (i % 3 == 1)
                AddCoolDown(slot.Transform, 0.15f + i * 0.1f);
            Write(slot.Transform, 8, 44, 56, 22, $"{i * i + 1}", 16, TextAlign.LowerRight).Style = FontStyle.Bold;
        }
        string about = "<b>翠叶长矛</b> <color=#6FA04E>优秀</color>\n攻击 +24    速度 <color=#6FA04E>+6%</color>\n"
            + "<size=16><i>Cut from a larch that lightning struck twice.</i></size>";
        Write(window, 24, 400, 304, 100, about, 18, TextAlign.UpperLeft);
        Write(window, 24, 524, 150, 44, "<color=#E0B15A>12 480</color> 金币", 18).BestFit = true;
        AddButton(window, 184, 524, 144, "整理 Sort", "gold");
    }

    private void AddBar(Transform parent, float y, string label, float value, Color color)
    {
        Image frame = Picture(parent, 24, y, 304, 24, "progress_frame");
        Image fill = Stretch<Image>(Stretch<RectTransform>(frame.Transform, 4).Transform);
        (fill.Sprite, fill.Kind, fill.Color) = (mSkin["progress_fill"], ImageKind.Sliced, color);
        Slider bar = frame.SceneObject.AddComponent<Slider>();
        (bar.Fill, bar.Value, bar.Interactable, bar.DisabledColor) = (fill.Rect, value, false, Color.White);
        Write(frame.Transform, 0, 0, 304, 24, label, 16, TextAlign.MiddleCenter);
    }

    private static void AddCoolDown(Transform slot, float left)
    {
        Image shade = Place<Image>(slot, 4, 4, 62, 62);
        (shade.Kind, shade.FillMethod) = (ImageKind.Filled, FillMethod.Radial360);
        (shade.FillAmount, shade.FillReversed) = (left, true);
        shade.Color = Skin.Ink with { A = 0.7f };
    }
}
