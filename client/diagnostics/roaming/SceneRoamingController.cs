using System.Numerics;
using Engine;
using Kestrun;

/// <summary>
/// Looks around in a scene without a hero: W, A, S and D walk the object over its walkable ground, the right mouse button
/// turns the main camera around it, the wheel lifts and lowers that.
/// </summary>
public sealed partial class SceneRoamingController : Behaviour
{
    private const int RIGHT_BUTTON = 1;
    private const float TURN = -0.1f;
    private const float ZOOM = -0.2f;
    private const float LOWEST = 2, HIGHEST = 100;

    private static readonly (Key Key, Vector3 Way)[] mWays =
        [(Key.W, Vector3.UnitZ), (Key.S, -Vector3.UnitZ), (Key.A, -Vector3.UnitX), (Key.D, Vector3.UnitX)];

    /// <summary>Degrees for ten pixels.</summary>
    public float rotateSpeed = 1;
    public CameraParams cameraParams = new();

    private Transform? mCameraTransform;
    private Camera? mCamera;
    private NavAgent? mNavMeshAgent;
    private Vector2 mLastMousePos;
    private bool mLastIsApplicationFocused;

    /// <summary>Metres a second.</summary>
    public float moveSpeed
    {
        get;
        set
        {
            field = value;
            if (mNavMeshAgent != null)
                mNavMeshAgent.Speed = value;
        }
    } = 10;

    /// <summary>Where the camera belongs now.</summary>
    public void CalcTargetPos(out Vector3 position, out Quaternion rotation)
    {
        Vector3 right = Transform.Right, ahead = Vector3.Cross(right, Vector3.UnitY);
        Vector3 offset = cameraParams.offset;
        Vector3 target = Transform.Position + right * offset.X + Vector3.UnitY * offset.Y + ahead * offset.Z;
        float height = cameraParams.viewDistance, distance = height / MathF.Tan(ToRadians(cameraParams.pitchAngle));
        (float sin, float cos) = MathF.SinCos(ToRadians(cameraParams.yawAngle - 90));
        position = target + new Vector3(distance * cos, height, distance * sin);
        rotation = Angles.Look(target - position, Vector3.UnitY);
    }

    public void UpdateCamera(float cx, float cy, float cz, bool updateRot, float qx, float qy, float qz, float qw)
    {
        if (mCameraTransform == null)
            return;
        mCameraTransform.Position = new(cx, cy, cz);
        if (updateRot)
            mCameraTransform.Rotation = new(qx, qy, qz, qw);
    }

    public void AdjustCamera()
    {
        CalcTargetPos(out Vector3 c, out Quaternion q);
        UpdateCamera(c.X, c.Y, c.Z, true, q.X, q.Y, q.Z, q.W);
        if (mCamera != null)
            mCamera.FieldOfView = cameraParams.fov;
    }

    protected override void OnStart()
    {
        mCamera = Camera.Main;
        mNavMeshAgent = GetComponent<NavAgent>();
        if (mCamera == null || mNavMeshAgent == null)
        {
            LogHelper.Error($"{Name} can't roam: it needs a NavAgent beside it, and the scene a main camera.");
            Enabled = false;
            return;
        }
        mCameraTransform = mCamera.Transform;
        mNavMeshAgent.Speed = moveSpeed;
        mNavMeshAgent.UpdateRotation = false;
    }

    protected override void OnFrame()
    {
        Walk(mNavMeshAgent!, mCameraTransform!);
        Turn();
        cameraParams.viewDistance = Math.Clamp(cameraParams.viewDistance + Input.Scroll.Y * ZOOM, LOWEST, HIGHEST);
        mLastIsApplicationFocused = Input.HasFocus;
    }

    /// <summary>By now the object has walked.</summary>
    protected override void OnLate() => AdjustCamera();

    private void Walk(NavAgent agent, Transform view)
    {
        Vector3 way = default;
        bool isHeld = false;
        foreach ((Key key, Vector3 part) in mWays)
        {
            if (!Input.GetKey(key))
                continue;
            isHeld = true;
            way += part;
        }
        if (!isHeld)
            agent.IsStopped = true;
        // Or opposite keys are.
        if (way == default)
            return;
        way = Vector3.Normalize(Vector3.Transform(way, Angles.ToRotation(new(0, view.EulerAngles.Y, 0))));
        Transform.Rotation = Angles.Look(way, Vector3.UnitY);
        agent.IsStopped = false;
        agent.ResetPath();
        agent.NextPosition = Transform.Position + way * moveSpeed * Time.Delta;
    }

    private void Turn()
    {
        float moved = Input.MousePosition.X - mLastMousePos.X;
        mLastMousePos = Input.MousePosition;
        // Whoever comes back to the window brings the mouse from elsewhere.
        if (mLastIsApplicationFocused && Input.GetMouseButton(RIGHT_BUTTON))
            cameraParams.yawAngle = (cameraParams.yawAngle + moved * rotateSpeed * TURN) % 360;
    }

    private static float ToRadians(float degrees) => degrees * MathF.PI / 180;
}
