using Engine;
using Kestrun.Effect;

/// <summary>The band that a blade leaves in the air: between two points, where they were a moment ago.</summary>
public sealed class SfxTrail : Behaviour
{
    public bool emit = true;
    /// <summary>Seconds after which nothing is added any more; 0 for never.</summary>
    public float emitTime;
    public Material? material;
    /// <summary>Seconds until a place is forgotten.</summary>
    public float lifeTime = 1;
    /// <summary>From the blade to the end, evenly spread; none for white that fades.</summary>
    public Color[] colors = [];
    /// <summary>By such a part wider than the blade, spread in the same way; none for as wide as that.</summary>
    public float[] sizes = [];
    /// <summary>The blade goes so far before a place is kept, and up to so far where it goes straight on.</summary>
    public float minVertexDistance = 0.1f;
    public float maxVertexDistance = 10;
    /// <summary>Degrees up to which it goes straight on.</summary>
    public float maxAngle = 3;
    /// <summary>The object goes with its band, once nothing is added any more.</summary>
    public bool autoDestruct;
    /// <summary>Places between two that were kept, for round bends.</summary>
    public int subdivisions = 4;
    public SceneObject? baseGO;
    public SceneObject? tipGO;

    private TrailBand mBand = null!;
    /// <summary>Seconds in which it has added places.</summary>
    private float mEmitted;

    protected override void OnCreated() => mBand = SceneObject.GetOrAdd<TrailBand>();

    protected override void OnStart() => mBand.SharedMaterial = material;

    /// <summary>Wherever the blade was last time, no band leads here from there.</summary>
    protected override void OnEnabled()
    {
        mBand.Clear();
        mEmitted = 0;
    }

    /// <summary>After the blade has moved.</summary>
    protected override void OnLate()
    {
        double now = Time.ExactNow;
        mBand.Forget(now - lifeTime);
        bool isEmitting = emit && (emitTime <= 0 || mEmitted < emitTime);
        if (isEmitting)
            mEmitted += Time.Delta;
        if (isEmitting && baseGO != null && tipGO != null)
            mBand.Follow(new(baseGO.Transform.Position, tipGO.Transform.Position, now), this);
        else if (autoDestruct && !isEmitting && mBand.IsEmpty)
            Destroy(SceneObject);
    }
}
