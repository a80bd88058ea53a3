namespace Engine;

/// <summary>Updates and draws all visible canvases.</summary>
internal static class CanvasSystem
{
    /// <summary>
    /// The maximum number of updates of all canvases in one frame. A new glyph can move the existing glyphs in the
    /// font's texture. Then texts that were already updated need another update.
    /// </summary>
    private const int MAX_ROUNDS = 4;

    private static readonly Comparison<CanvasPage> mByOrder = (a, b) =>
    {
        int order = a.Canvas.Order.CompareTo(b.Canvas.Order);
        return order != 0 ? order : a.Serial.CompareTo(b.Serial);
    };

    private static readonly List<Canvas> mCanvases = [];
    private static readonly List<CanvasPage> mPages = [];
    private static Material? mDefaultMaterial;
    private static int mSerial;
    private static bool mRepeatsUpdate, mArePagesValid;

    /// <summary>The pages of all canvases that are drawn separately, from back to front.</summary>
    public static IReadOnlyList<CanvasPage> Pages
    {
        get
        {
            if (!mArePagesValid)
                UpdatePages();
            return mPages;
        }
    }

    public static Material DefaultMaterial
    {
        get
        {
            if (mDefaultMaterial == null)
                mDefaultMaterial = new Material(Shader.Find("Engine/UI"));
            return mDefaultMaterial;
        }
    }

    public static void Add(Canvas canvas)
    {
        canvas.Page.Serial = ++mSerial;
        mCanvases.Add(canvas);
        mArePagesValid = false;
    }

    public static void Remove(Canvas canvas)
    {
        mCanvases.Remove(canvas);
        mArePagesValid = false;
    }

    /// <summary>Makes <see cref="Update"/> update all canvases once more in this frame.</summary>
    public static void RepeatUpdate() => mRepeatsUpdate = true;

    /// <summary>Updates the layouts, and then the elements of all canvases.</summary>
    public static void Update()
    {
        UpdatePages();
        LayoutPass.Run();
        for (int round = 0; round < MAX_ROUNDS; round++)
        {
            // A page requests another round if a new glyph has moved the other glyphs in the font's texture.
            mRepeatsUpdate = false;
            foreach (CanvasPage page in mPages)
                page.Update();
            if (!mRepeatsUpdate)
                break;
        }
    }

    /// <summary>
    /// Collects the pages of all enabled canvases, and sorts them. Also adapts the canvases to the sizes of their render
    /// targets, and adds a renderer to those that a camera shows.
    /// </summary>
    private static void UpdatePages()
    {
        mPages.Clear();
        foreach (Canvas canvas in mCanvases)
        {
            if (!canvas.Enabled)
                continue;
            if (canvas.RootCanvas == canvas)
                canvas.FitToTarget();
            if (!canvas.Page.IsDrawnSeparately)
                continue;
            mPages.Add(canvas.Page);
            if (canvas.RootCanvas.Mode != CanvasMode.Screen)
                canvas.SceneObject.GetOrAdd<CanvasRenderer>();
        }
        mPages.Sort(mByOrder);
        mArePagesValid = true;
    }

    /// <summary>
    /// Adds everything that determines the look of the canvases in the mode Screen to a hash, so that a frame with the
    /// same hash doesn't have to be drawn again. Returns false if the look may change while the hash stays the same.
    /// </summary>
    public static bool TryAddToFrameHash(ref HashCode hash)
    {
        foreach (CanvasPage page in mPages)
        {
            if (page.Canvas.RootCanvas.Mode != CanvasMode.Screen)
                continue;
            bool isAdded = page.TryAddToFrameHash(ref hash);
            if (!isAdded)
                return false;
        }
        return true;
    }

    /// <summary>Draws the canvases in the mode Screen over everything else.</summary>
    public static void Paint()
    {
        if (!Window.IsOpen)
            return;
        Painter.Begin(target: null);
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
