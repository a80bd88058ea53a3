using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object bounces in smaller and smaller arcs, and then slides until it stops. Its parameters are
/// the initial speed, the gravity, the factor for the upward speed after each bounce, the factor for the forward speed
/// after each bounce, and the upward speed below which the object slides.
/// </summary>
public sealed class BouncePath(Transform transform, JToken? data = null) : BasePath(PathType.Bounce, transform, data)
{
    private Vector3 mInitSpeed;
    private float mGrav;
    private float mYSpeedFadeRate;
    private float mXZSpeedFadeRate;
    private float mMinYSpeed;
    /// <summary>The number of arcs and slides that have started.</summary>
    private int mBounceTime;

    /// <summary>The path of the current arc or slide.</summary>
    private BasePath? mChildPath;

    protected override void ReadParameters(JArray parameters)
    {
        mInitSpeed = GetVector3(parameters, 0);
        mGrav = GetFloat(parameters, 1);
        mYSpeedFadeRate = GetFloat(parameters, 2);
        mXZSpeedFadeRate = GetFloat(parameters, 3);
        mMinYSpeed = GetFloat(parameters, 4);
    }

    public override void Start()
    {
        base.Start();
        OnBounce();
    }

    /// <summary>Starts the next arc, or the slide if the upward speed is too low for an arc.</summary>
    public void OnBounce()
    {
        // mBounceTime is the number of bounces so far. Each bounce is slower than the one before.
        float forwardFactor = MathF.Pow(mXZSpeedFadeRate, mBounceTime);
        float upwardFactor = MathF.Pow(mYSpeedFadeRate, mBounceTime);
        Vector3 speed = mInitSpeed * new Vector3(forwardFactor, upwardFactor, forwardFactor);
        mBounceTime++;

        EndChildPath();
        if (speed.Y > mMinYSpeed)
            StartArc(speed);
        else
            StartSlide(speed with { Y = 0 });
    }

    private void StartArc(Vector3 speed)
    {
        // The last parameter says that the vector is a speed.
        var parameters = new JArray(new JArray(speed.X, speed.Y, speed.Z), mGrav, true);
        mChildPath = PathFactory.Create(PathType.Parabola, transform, parameters)!;
        mChildPath.onHitGround = OnSubPathHitGruond;
        mChildPath.SetLimitToMesh(x: true, y: false, z: true, isYLimitToMeshUp: true);
        mChildPath.Start();
    }

    private void StartSlide(Vector3 speed)
    {
        float deceleration = GlobalContext.streamcfgManager.GetParamConfig()?.GetFloat("resistanceAtten") ?? 0;
        float metresPerSecond = speed.Length();
        if (metresPerSecond <= 0 || deceleration <= 0)
        {
            // Without speed the object can't slide, and without deceleration it would never stop.
            Stop();
            return;
        }

        Vector3 acceleration = speed * (-deceleration / metresPerSecond);
        float duration = metresPerSecond / deceleration;
        var parameters = new JArray(speed.X, speed.Z, acceleration.X, acceleration.Z, duration);
        mChildPath = PathFactory.Create(PathType.Linear, transform, parameters)!;
        mChildPath.onStop = OnSubPathStop;
        mChildPath.SetLimitToMesh(x: true, y: true, z: true, isYLimitToMeshUp: false);
        mChildPath.Start();
    }

    private void EndChildPath()
    {
        if (mChildPath == null)
            return;
        mChildPath.onStop = null;
        mChildPath.Stop();
        mChildPath.Destroy();
        mChildPath = null;
    }

    private void OnSubPathHitGruond(object?[] args)
    {
        OnBounce();
        onHitGround?.Invoke(args);
    }

    private void OnSubPathStop(object?[] args)
    {
        // If this path has stopped first, it has stopped the child path itself.
        if (status != PathStatus.Destroy)
            Stop();
    }

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;
        return mChildPath == null || mChildPath.Loop(targetPos);
    }

    public override void Stop()
    {
        base.Stop();
        mChildPath?.Stop();
    }

    public override void Pause()
    {
        base.Pause();
        mChildPath?.Pause();
    }

    public override void UnPause()
    {
        base.UnPause();
        mChildPath?.UnPause();
    }

    public override void Destroy()
    {
        mChildPath?.Destroy();
        mChildPath = null;
        base.Destroy();
    }
}
