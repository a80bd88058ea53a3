using Engine;
using Kestrun.Effect;

/// <summary>The trail that a weapon leaves in the air. It connects the earlier positions of the blade's two ends.</summary>
public sealed class SfxTrail : Behaviour
{
    public bool emit = true;
    /// <summary>Seconds until the trail stops growing; 0 if it never stops.</summary>
    public float emitTime;
    public Material? material;
    /// <summary>Seconds for which a part of the trail stays visible.</summary>
    public float lifeTime = 1;
    /// <summary>
    /// The colours from the blade to the end of the trail, evenly distributed. If there are none, the trail is white and
    /// fades out.
    /// </summary>
    public Color[] colors = [];
    /// <summary>
    /// The additional width of the trail, relative to the length of the blade: with 1, the trail is twice as wide as
    /// the blade is long. The values are evenly distributed from the blade to the end of the trail. Without values,
    /// there is no additional width.
    /// </summary>
    public float[] sizes = [];
    /// <summary>
    /// The minimum distance in metres between two stored positions of the blade. While the blade moves in a straight
    /// line, the distance can grow to <see cref="maxVertexDistance"/>.
    /// </summary>
    public float minVertexDistance = 0.1f;
    public float maxVertexDistance = 10;
    /// <summary>The change of direction in degrees up to which a movement counts as straight.</summary>
    public float maxAngle = 3;
    /// <summary>True to destroy the object when the trail has stopped growing and has disappeared.</summary>
    public bool autoDestruct;
    /// <summary>The number of additional points between two stored positions, which make the curve smooth.</summary>
    public int subdivisions = 4;
    public SceneObject? baseGO;
    public SceneObject? tipGO;

    private SfxTrailRenderer mRenderer = null!;
    /// <summary>The number of seconds for which the trail has been growing.</summary>
    private float mEmittedTime;

    protected override void OnCreated() => mRenderer = SceneObject.GetOrAdd<SfxTrailRenderer>();

    protected override void OnStart() => mRenderer.SharedMaterial = material;

    /// <summary>
    /// Clears the trail, because it would otherwise lead from the blade's last position to the new one.
    /// </summary>
    protected override void OnEnabled()
    {
        mRenderer.Clear();
        mEmittedTime = 0;
    }

    /// <summary>
    /// Adds the blade's current position to the trail. This runs in OnLate, because the blade must have moved first.
    /// </summary>
    protected override void OnLate()
    {
        double now = Time.ExactNow;
        mRenderer.RemovePositionsBefore(now - lifeTime);
        bool isEmitting = emit && (emitTime <= 0 || mEmittedTime < emitTime);
        if (isEmitting)
            mEmittedTime += Time.Delta;
        if (isEmitting && baseGO != null && tipGO != null)
            mRenderer.AddPosition(new(baseGO.Transform.Position, tipGO.Transform.Position, now), this);
        else if (autoDestruct && !isEmitting && mRenderer.IsEmpty)
            Destroy(SceneObject);
    }
}
