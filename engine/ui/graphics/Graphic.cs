namespace Engine;

/// <summary>
/// A visible element of the interface. Its mesh is rebuilt only after a call of <see cref="MarkDirty"/>.
/// </summary>
public abstract class Graphic : Behaviour, IInterfaceElement
{
    private static readonly VertexBuilder mBuilder = new();

    private Color mColor = Color.White;
    private Material? mMaterial;
    private Fade mFade = new(Color.White, Color.White, Start: 0, Seconds: 0);

    public RectTransform Rect => (RectTransform)Transform;

    /// <summary>The innermost canvas that contains the element.</summary>
    public Canvas? Canvas => SceneObject.GetInParents<Canvas>();

    public virtual Color Color
    {
        get => mColor;
        set => Change(ref mColor, value);
    }

    /// <summary>The material of the element; null for the default material, which images and texts share.</summary>
    public Material? Material { get => mMaterial; set => Change(ref mMaterial, value); }
    public virtual Texture? MainTexture => null;
    public bool RaycastTarget { get; set; } = true;

    /// <summary>
    /// True if the edges are aligned to whole pixels, which keeps them sharp. Has no effect on rotated elements. Images
    /// that move slowly should switch it off, because they would move in visible steps.
    /// </summary>
    public bool SnapToPixels { get; set; } = true;

    /// <summary>
    /// A colour by which the finished mesh is multiplied. It can change without rebuilding the mesh. Fades and the
    /// states of controls use it.
    /// </summary>
    internal Color Tint => mFade.GetColor(Time.RealNow);
    internal bool IsDirty { get; private set; } = true;
    internal GraphicMesh Mesh { get; } = new();

    /// <summary>Marks the mesh as outdated, so that it is rebuilt before the next frame is drawn.</summary>
    public virtual void MarkDirty() => IsDirty = true;

    /// <summary>Called when the mesh must be built. Adds the triangles of the element to the empty builder.</summary>
    protected abstract void OnFillMesh(VertexBuilder builder);

    /// <summary>
    /// Returns true if a point of the screen is on the element. Called only for points inside the rectangle, so only
    /// elements with another shape override it.
    /// </summary>
    public virtual bool IsHit(Vector2 screen, Camera? camera) => true;

    public void CrossFadeAlpha(float alpha, float seconds) => CrossFadeColor(Tint with { A = alpha }, seconds);

    /// <summary>
    /// Fades to a colour that is multiplied with the element's own colour. The fade runs in real time, even if the game
    /// is stopped.
    /// </summary>
    public void CrossFadeColor(Color color, float seconds)
    {
        // A fade to this colour that is already running continues, unless the colour must change at once.
        bool canContinue = seconds > 0 || mFade.IsOver(Time.RealNow);
        if (mFade.To == color && canContinue)
            return;
        mFade = new Fade(Tint, color, Time.RealNow, seconds);
    }

    /// <summary>
    /// Returns how to align the mesh to whole pixels when it is drawn in this scale. The scale is in pixels per unit.
    /// </summary>
    /// <param name="origin">The point that is moved to the nearest pixel if the mesh is aligned as a whole.</param>
    internal virtual PixelSnap GetPixelSnap(float scale, out Vector2 origin)
    {
        origin = default;
        return PixelSnap.None;
    }

    /// <summary>Called in each frame in which the element hasn't moved. The scale is in pixels per unit.</summary>
    internal virtual void OnFrameWithoutMovement(float scale) { }

    internal override void OnActivated()
    {
        Rect.MarkTreeChanged();
        MarkDirty();
    }

    internal override void OnDeactivated() => Transform.MarkTreeChanged();

    internal void Rebuild()
    {
        IsDirty = false;
        mBuilder.Clear();
        try
        {
            OnFillMesh(mBuilder);
            foreach (Component component in SceneObject.Components)
                if (component is MeshEffect { IsActiveAndEnabled: true } effect)
                    effect.ModifyMesh(mBuilder);
        }
        catch (Exception e)
        {
            Log.Exception(e);
            mBuilder.Clear();
        }
        Mesh.CopyFrom(mBuilder, Rect.Rect.Size);
    }

    /// <summary>Sets a field that affects the mesh. If the value has changed, marks the mesh as outdated.</summary>
    private protected void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        MarkDirty();
    }

    private readonly record struct Fade(Color From, Color To, double Start, float Seconds)
    {
        public bool IsOver(double now) => now >= Start + Seconds;
        public Color GetColor(double now) => IsOver(now) ? To : Color.Lerp(From, To, (float)((now - Start) / Seconds));
    }
}
