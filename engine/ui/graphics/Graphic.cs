namespace Engine;

/// <summary>A visible element. Its mesh is rebuilt only when it is marked dirty.</summary>
public abstract class Graphic : Behaviour, IInterfaceElement
{
    private static readonly VertexBuilder mBuilder = new();

    private Color mColor = Color.White;
    private Material? mMaterial;
    private Fade mFade = new(Color.White, Color.White, 0, 0);

    public RectTransform Rect => (RectTransform)Transform;

    /// <summary>The nearest one above it.</summary>
    public Canvas? Canvas => SceneObject.GetInParents<Canvas>();

    public virtual Color Color
    {
        get => mColor;
        set => Change(ref mColor, value);
    }

    /// <summary>None for the plain one that all pictures and texts share.</summary>
    public Material? Material { get => mMaterial; set => Change(ref mMaterial, value); }
    public virtual Texture? MainTexture => null;
    public bool RaycastTarget { get; set; } = true;

    /// <summary>
    /// Holds the edges to whole pixels while the element stands upright, which keeps them sharp. To be switched off for
    /// pictures that glide slowly.
    /// </summary>
    public bool SnapToPixels { get; set; } = true;

    /// <summary>Colours the finished mesh without building it anew: fades and the states of controls.</summary>
    internal Color Tint => mFade.At(Time.RealNow);
    internal bool IsDirty { get; private set; } = true;
    internal GraphicMesh Mesh { get; } = new();

    /// <summary>Asks for a new mesh before the next drawing.</summary>
    public virtual void MarkDirty() => IsDirty = true;

    protected abstract void OnFillMesh(VertexBuilder builder);

    /// <summary>Whether the pointer at a screen point hits it, beyond lying in its rectangle.</summary>
    public virtual bool IsHit(Vector2 screen, Camera? camera) => true;

    public void CrossFadeAlpha(float alpha, float seconds) => CrossFadeColor(Tint with { A = alpha }, seconds);

    /// <summary>Moves the colour that is multiplied with the element's own, in real time.</summary>
    public void CrossFadeColor(Color color, float seconds)
    {
        if (mFade.To == color && (seconds > 0 || mFade.IsOver(Time.RealNow)))
            return;
        mFade = new Fade(Tint, color, Time.RealNow, seconds);
    }

    /// <summary>How the mesh meets the pixels when it is drawn at a scale, in pixels for a unit.</summary>
    /// <param name="origin">The point that goes to the nearest pixel, when the mesh moves as a whole.</param>
    internal virtual PixelSnap SnapAt(float scale, out Vector2 origin)
    {
        origin = default;
        return PixelSnap.None;
    }

    /// <summary>The element stands still at a scale in pixels for a unit.</summary>
    internal virtual void SettledAt(float scale) { }

    internal override void Activated()
    {
        Rect.MarkTreeChanged();
        MarkDirty();
    }

    internal override void Deactivated() => Transform.MarkTreeChanged();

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
        Mesh.Take(mBuilder, Rect.Rect.Size);
    }

    /// <summary>Sets a field of which the mesh depends.</summary>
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
        public Color At(double now) => IsOver(now) ? To : Color.Lerp(From, To, (float)((now - Start) / Seconds));
    }
}
