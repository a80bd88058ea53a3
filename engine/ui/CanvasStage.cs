namespace Engine;

/// <summary>All canvases that are shown, and their part in the frame.</summary>
internal static class CanvasStage
{
    /// <summary>New glyphs can move the old ones, after which texts that were done must be done again.</summary>
    private const int MOST_ROUNDS = 4;

    private static readonly Comparison<CanvasPage> mByOrder = (a, b) =>
        a.Canvas.Order != b.Canvas.Order ? a.Canvas.Order.CompareTo(b.Canvas.Order) : a.Serial.CompareTo(b.Serial);

    private static readonly List<Canvas> mCanvases = [];
    private static readonly List<CanvasPage> mPages = [];
    private static Material? mDefaultMaterial;
    private static int mSerial;
    private static bool mAgain, mIsSorted;

    /// <summary>Those drawn by themselves, lowest first.</summary>
    public static IReadOnlyList<CanvasPage> Pages
    {
        get
        {
            if (!mIsSorted)
                SortPages();
            return mPages;
        }
    }

    public static Material DefaultMaterial =>
        mDefaultMaterial == null ? mDefaultMaterial = new Material(Shader.Find("Engine/UI")) : mDefaultMaterial;

    public static void Add(Canvas canvas)
    {
        canvas.Page.Serial = ++mSerial;
        mCanvases.Add(canvas);
        mIsSorted = false;
    }

    public static void Remove(Canvas canvas)
    {
        mCanvases.Remove(canvas);
        mIsSorted = false;
    }

    /// <summary>Makes a running update look through everything once more.</summary>
    public static void AskAgain() => mAgain = true;

    public static void Update()
    {
        SortPages();
        LayoutPass.Run();
        for (int round = 0; round < MOST_ROUNDS; round++)
        {
            mAgain = false;
            foreach (CanvasPage page in mPages)
                page.Update();
            if (!mAgain)
                break;
        }
    }

    private static void SortPages()
    {
        mPages.Clear();
        foreach (Canvas canvas in mCanvases)
        {
            if (!canvas.Enabled)
                continue;
            if (canvas.RootCanvas == canvas)
                canvas.Fit();
            if (!canvas.Page.IsDrawnItself)
                continue;
            mPages.Add(canvas.Page);
            if (canvas.RootCanvas.Mode != CanvasMode.Screen)
                canvas.SceneObject.GetOrAdd<CanvasRenderer>();
        }
        mPages.Sort(mByOrder);
        mIsSorted = true;
    }

    /// <summary>Whether the screen's canvases are drawn the same as long as the look stays the same.</summary>
    public static bool IsStill(ref HashCode look)
    {
        foreach (CanvasPage page in mPages)
            if (page.Canvas.RootCanvas.Mode == CanvasMode.Screen && !page.IsStill(ref look))
                return false;
        return true;
    }

    public static void Paint()
    {
        if (!Window.IsOpen)
            return;
        Painter.Begin(null);
        foreach (CanvasPage page in mPages)
            if (page.Canvas.RootCanvas.Mode == CanvasMode.Screen)
                page.Paint();
        Painter.SetScissor(null);
        Painter.End();
    }

    public static void Reset()
    {
        mCanvases.Clear();
        mPages.Clear();
        mDefaultMaterial = null;
        mSerial = 0;
    }
}
