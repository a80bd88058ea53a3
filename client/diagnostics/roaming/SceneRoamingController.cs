using System.Numerics;
using Engine;
using Kestrun;

/// <summary>
/// Allows developers to look around in a scene without a hero. The keys W, A, S and D move the object on the walkable
/// ground, the right mouse button turns the main camera around the object, and the mouse wheel changes the camera's
/// height.
/// </summary>
public sealed partial class SceneRoamingController : Behaviour
{
    private const int RIGHT_BUTTON = 1;
    private const float TURN_FACTOR = -0.1f;
    private const float ZOOM_FACTOR = -0.2f;
    private const float MIN_HEIGHT = 2, MAX_HEIGHT = 100;

    private static readonly (Key Key, Vector3 Direction)[] mKeyDirections =
        [(Key.W, Vector3.UnitZ), (Key.S, -Vector3.UnitZ), (Key.A, -Vector3.UnitX), (Key.D, Vector3.UnitX)];

    /// <summary>How far the camera turns when the mouse moves by ten pixels, in degrees.</summary>
    public float rotateSpeed = 1;
    public CameraParams cameraParams = new();

    private Transform? mCameraTransform;
    private Camera? mCamera;
    private NavAgent? mNavMeshAgent;
    private Vector2 mLastMousePos;
    private bool mLastIsApplicationFocused;

    /// <summary>The speed of the object in metres per second.</summary>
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

    /// <summary>Calculates the position and rotation that the camera should have now.</summary>
    public void CalcTargetPos(out Vector3 position, out Quaternion rotation)
    {
        Vector3 right = Transform.Right;
        Vector3 forward = Vector3.Cross(right, Vector3.UnitY);
        Vector3 offset = cameraParams.offset;
        Vector3 target = Transform.Position + right * offset.X + Vector3.UnitY * offset.Y + forward * offset.Z;

        // The view distance is the height of the camera above its target.
        float height = cameraParams.viewDistance;
        float distance = height / MathF.Tan(ToRadians(cameraParams.pitchAngle));
        // With a yaw of 0, the camera looks along z. So it is on the -z side of its target.
        (float sin, float cos) = MathF.SinCos(ToRadians(cameraParams.yawAngle - 90));
        position = target + new Vector3(distance * cos, height, distance * sin);
        rotation = Angles.LookRotation(target - position, Vector3.UnitY);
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
        CalcTargetPos(out Vector3 position, out Quaternion rotation);
        UpdateCamera(
            position.X, position.Y, position.Z, updateRot: true, rotation.X, rotation.Y, rotation.Z, rotation.W);
        if (mCamera != null)
            mCamera.FieldOfView = cameraParams.fov;
    }

    protected override void OnStart()
    {
        mCamera = Camera.Main;
        mNavMeshAgent = GetComponent<NavAgent>();
        if (mCamera == null || mNavMeshAgent == null)
        {
            LogHelper.Error($"{Name} can't move: its object needs a NavAgent, and the scene needs a main camera.");
            Enabled = false;
            return;
        }
        mCameraTransform = mCamera.Transform;
        mNavMeshAgent.Speed = moveSpeed;
        mNavMeshAgent.UpdateRotation = false;
    }

    protected override void OnFrame()
    {
        MoveObject(mNavMeshAgent!, mCameraTransform!);
        TurnCamera();
        cameraParams.viewDistance = Math.Clamp(cameraParams.viewDistance + Input.Scroll.Y * ZOOM_FACTOR, MIN_HEIGHT, MAX_HEIGHT);
        mLastIsApplicationFocused = Input.HasFocus;
    }

    /// <summary>
    /// Moves the camera. This runs in OnLate, because the object must have moved before the camera follows it.
    /// </summary>
    protected override void OnLate() => AdjustCamera();

    private void MoveObject(NavAgent agent, Transform view)
    {
        Vector3 direction = default;
        bool isAnyKeyPressed = false;
        foreach ((Key key, Vector3 keyDirection) in mKeyDirections)
        {
            if (!Input.GetKey(key))
                continue;
            isAnyKeyPressed = true;
            direction += keyDirection;
        }
        if (!isAnyKeyPressed)
            agent.IsStopped = true;
        // Opposite keys cancel each other out.
        if (direction == default)
            return;

        // The keys move the object relative to the direction of the camera.
        Quaternion viewRotation = Angles.ToRotation(new(0, view.EulerAngles.Y, 0));
        direction = Vector3.Normalize(Vector3.Transform(direction, viewRotation));
        Transform.Rotation = Angles.LookRotation(direction, Vector3.UnitY);
        agent.IsStopped = false;
        agent.ResetPath();
        agent.NextPosition = Transform.Position + direction * moveSpeed * Time.Delta;
    }

    private void TurnCamera()
    {
        float movement = Input.MousePosition.X - mLastMousePos.X;
        mLastMousePos = Input.MousePosition;
        // When the window gets the focus back, the mouse may have moved anywhere, so ignore that movement.
        if (mLastIsApplicationFocused && Input.GetMouseButton(RIGHT_BUTTON))
            cameraParams.yawAngle = (cameraParams.yawAngle + movement * rotateSpeed * TURN_FACTOR) % 360;
    }

    private static float ToRadians(float degrees) => degrees * MathF.PI / 180;
}
