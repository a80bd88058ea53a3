using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Flies like a thrown stone, until its owner ends it. Parameters: how far it flies and how high, gravity, and whether
/// the first one is the starting speed instead.
/// </summary>
public class ParabolaPath : SampledPath
{
    private bool mIsInitFromSpeed;
    private Vector3 mSpeed;
    private bool mIsPassHightestPoint;

    public ParabolaPath(Transform transform, JToken? data) : this(PathType.Parabola, transform, data, true) { }

    private protected ParabolaPath(PathType type, Transform transform, JToken? data, bool isWalking)
        : base(type, transform, data, isWalking) { }

    /// <summary>How far it flies along x and z, and how high.</summary>
    protected Vector3 MoveData { get; set; }
    protected float Gravity { get; set; }

    protected override void ReadParameters(JArray parameters)
    {
        MoveData = GetVector3(parameters, 0);
        Gravity = GetFloat(parameters, 1);
        mIsInitFromSpeed = parameters.Count > 2 && (bool)parameters[2];
        InitXYZV0();
    }

    /// <summary>Works out the starting speed.</summary>
    public void InitXYZV0()
    {
        if (mIsInitFromSpeed)
        {
            mSpeed = MoveData;
            return;
        }
        // Without height or gravity there is no such throw, and no number for its speed.
        float rise = MathF.Sqrt(2 * MoveData.Y / Gravity);
        mSpeed = new(MoveData.X / (2 * rise), rise * Gravity, MoveData.Z / (2 * rise));
    }

    [Given] public float GetXSpeed() => mSpeed.X;
    [Given] public float GetZSpeed() => mSpeed.Z;
    [Given] public float GetXZSpeed() => MathF.Sqrt(mSpeed.X * mSpeed.X + mSpeed.Z * mSpeed.Z);

    /// <summary>The speed upwards by now.</summary>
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
