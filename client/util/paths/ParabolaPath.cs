using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object flies like a thrown stone until the owner ends the path. Its parameters are a vector, the
/// gravity, and a flag. If the flag is true, the vector is the initial speed. Otherwise its x and z are the distance of
/// the throw, and its y is the height.
/// </summary>
public class ParabolaPath : SampledPath
{
    private bool mIsInitFromSpeed;
    private Vector3 mSpeed;
    private bool mIsPassHightestPoint;

    public ParabolaPath(Transform transform, JToken? data) : this(PathType.Parabola, transform, data, isWalking: true) { }

    private protected ParabolaPath(PathType type, Transform transform, JToken? data, bool isWalking)
        : base(type, transform, data, isWalking) { }

    /// <summary>
    /// The first parameter: the initial speed, or the distance of the throw as x and z and its height as y.
    /// </summary>
    protected Vector3 MoveData { get; set; }
    protected float Gravity { get; set; }

    protected override void ReadParameters(JArray parameters)
    {
        MoveData = GetVector3(parameters, 0);
        Gravity = GetFloat(parameters, 1);
        mIsInitFromSpeed = parameters.Count > 2 && (bool)parameters[2];
        InitXYZV0();
    }

    /// <summary>Calculates the initial speed.</summary>
    public void InitXYZV0()
    {
        // MoveData is either the initial speed itself, or the distance of the throw (x and z) and its height (y).
        if (mIsInitFromSpeed)
        {
            mSpeed = MoveData;
            return;
        }
        // The object falls for as long as it rises, so the whole throw takes twice this time.
        float riseTime = MathF.Sqrt(2 * MoveData.Y / Gravity);
        // If the height or the gravity is zero, the speed isn't a finite number, and the first step ends the path.
        mSpeed = new(MoveData.X / (2 * riseTime), riseTime * Gravity, MoveData.Z / (2 * riseTime));
    }

    [Given] public float GetXSpeed() => mSpeed.X;
    [Given] public float GetZSpeed() => mSpeed.Z;
    [Given] public float GetXZSpeed() => MathF.Sqrt(mSpeed.X * mSpeed.X + mSpeed.Z * mSpeed.Z);

    /// <summary>Returns the current upward speed.</summary>
    [Given] public float GetYSpeed() => mSpeed.Y - Gravity * intervalTime;
    [Given] public float GetG() => Gravity;

    public override Vector3 SamplePosition(float t) => mSpeed * t - Vector3.UnitY * (Gravity * 0.5f * t * t);

    protected override void OnMoved(Vector3 before, Vector3 sample)
    {
        if (mIsPassHightestPoint || onAtHighest == null || sample.Y >= before.Y)
            return;
        mIsPassHightestPoint = true;
        onAtHighest([]);
    }
}
