using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Raises events for the player's touches outside the windows: taps on entities or on the ground, dragging, and zooming
/// with two fingers. On a desktop the mouse replaces the first finger.
/// </summary>
public sealed class TouchMgr(SceneManager scene) : BaseMgr(scene, nameof(TouchMgr))
{
    private const int NO_FINGER = -1;
    private const int MOUSE_FINGER = 0;
    private const int LEFT_BUTTON = 0;
    private const int RIGHT_BUTTON = 1;

    private readonly SceneManager mScene = scene;
    private readonly List<RayHit> mHits = [];
    private readonly List<SceneObject> mInterfaceHits = [];
    private Vector2 mLastTouchPos1;
    private Vector2 mLastTouchPos2;
    private int mTouchFinger1 = NO_FINGER;
    private int mTouchFinger2 = NO_FINGER;
    private bool mIsLocked;

    /// <summary>True on phones, which have no mouse.</summary>
    private static bool IsPhone => App.Platform is AppPlatform.IOS or AppPlatform.Android;

    public override void OnLoop()
    {
        try
        {
            UpdateFingers();
            bool isTapped = Input.GetMouseButtonDown(LEFT_BUTTON) ||
                Input.TouchCount > 0 && Input.GetTouch(0).Phase == TouchPhase.Began;
            if (!isTapped)
                return;
            Vector2 pixel = Input.MousePosition;
            if (IsPointerOverUI(pixel))
                mScene.SendEvent(MgrEvent.OnTouchScreen, [new Vector3(pixel, 0)]);
            else
                TouchScene(pixel);
        }
        catch (Exception e)
        {
            LogHelper.Error($"TouchMgr OnLoop() error = {e.Message}");
        }
    }

    /// <summary>Prevents or allows taps on entities and on the ground.</summary>
    public void SetLock(bool isLocked) => mIsLocked = isLocked;

    /// <summary>
    /// Raises an event for the nearest entity at a position of the screen, except the hero. If there is none, raises an
    /// event for the ground, unless something solid hides it.
    /// </summary>
    public void TouchScene(Vector2 pixel)
    {
        Camera? camera = GlobalContext.mainCamera;
        if (mIsLocked || camera == null)
            return;
        Ray ray = GetRay(camera, pixel);
        long[] entities = GetEntitiesOnRay(ray);
        if (entities.Length > 0)
            mScene.SendEvent(MgrEvent.OnTouchEntity, entities[0]);
        else if (Physics.Raycast(ray, out RayHit ground, layers: Layers.Mask("GroundNormal")) && IsVisible(camera, ground.Point))
            mScene.SendEvent(MgrEvent.OnTouchGround, [ground.Point.X, ground.Point.Y, ground.Point.Z]);
    }

    /// <summary>
    /// Returns the IDs of all entities at a position of the screen except the hero, the nearest first. Entities behind
    /// others are included.
    /// </summary>
    public long[] GetEntitiesAt(Vector2 pixel)
    {
        Camera? camera = GlobalContext.mainCamera;
        return camera == null ? [] : GetEntitiesOnRay(GetRay(camera, pixel));
    }

    public bool IsPointerOverUI(Vector2 pixel)
    {
        if (Gui.Covers(pixel))
            return true;
        EventSystem? events = EventSystem.Current;
        if (events == null)
            return false;
        events.RaycastAll(pixel, mInterfaceHits);
        return mInterfaceHits.Count > 0;
    }

    /// <returns>False if the finger doesn't touch the screen.</returns>
    public static bool GetTouch(int finger, out Touch touch)
    {
        for (int i = 0; i < Input.TouchCount; i++)
        {
            touch = Input.GetTouch(i);
            if (touch.Id == finger)
                return true;
        }
        touch = default;
        return false;
    }

    public void ClearTouchFinger() => mTouchFinger1 = mTouchFinger2 = NO_FINGER;

    /// <summary>
    /// Returns the ray from the camera through a position of the screen. It uses viewport coordinates, because the world
    /// may be drawn at another resolution than the screen.
    /// </summary>
    private static Ray GetRay(Camera camera, Vector2 pixel)
    {
        Vector2 viewport = pixel / new Vector2(Screen.Width, Screen.Height);
        Vector3 start = camera.ViewportToWorld(new Vector3(viewport, camera.Near));
        Vector3 end = camera.ViewportToWorld(new Vector3(viewport, camera.Near + 1));
        return new Ray(start, Vector3.Normalize(end - start));
    }

    private static bool IsVisible(Camera camera, Vector3 groundPoint)
    {
        // Metres. The ground itself is at the end of the line to the point. Scripts use the same distance, see
        // MIN_SOLID_DISTANCE in "lib/clicks.lua".
        const float TOLERANCE = 0.5f;
        Vector3 visiblePoint = LineOfSight.FindVisiblePoint(camera.Transform.Position, groundPoint);
        return Vector3.Distance(visiblePoint, groundPoint) < TOLERANCE;
    }

    private long[] GetEntitiesOnRay(Ray ray)
    {
        List<long> found = [];
        Physics.RaycastAll(ray, mHits, layers: Layers.Mask("Entity"));
        foreach (RayHit hit in mHits)
        {
            // Only a capsule is the body of an entity. Boxes are used for hits in fights.
            DataBehaviour? entity =
                hit.Collider is CapsuleCollider ? hit.Collider.SceneObject.GetComponent<DataBehaviour>() : null;
            if (entity == null || mScene.IsHero(entity.id) || found.Contains(entity.id))
                continue;
            if (mScene.IsEntityVisible(entity.id, checkHide: false))
                found.Add(entity.id);
        }
        return [.. found];
    }

    private void UpdateFingers()
    {
        if (IsLifted(mTouchFinger1) || IsLifted(mTouchFinger2))
        {
            // The last movement, which may be the only one if frames are long, happened before the finger was lifted.
            if (mTouchFinger2 == NO_FINGER && WasLiftedInThisFrame(mTouchFinger1))
                SendDrag();
            // Forget both fingers, so that the next steps look for new ones.
            ClearTouchFinger();
        }
        if (mTouchFinger1 == NO_FINGER)
            DetectFirstFinger();
        if (mTouchFinger1 == NO_FINGER)
            return;
        // Look for a second finger immediately, because both fingers may touch the screen in the same frame.
        if (mTouchFinger2 == NO_FINGER && GetNewTouch(ignoredFinger: mTouchFinger1) is { } second)
        {
            mTouchFinger2 = second.Id;
            mLastTouchPos2 = second.Position;
        }
        if (mTouchFinger2 == NO_FINGER)
            SendDrag();
        else
            SendZoom();
    }

    /// <summary>True if a finger was on the screen, or a mouse button was pressed, and no longer is.</summary>
    private static bool IsLifted(int finger)
    {
        if (finger == NO_FINGER)
            return false;
        if (GetTouch(finger, out Touch touch))
            return touch.Phase is TouchPhase.Ended or TouchPhase.Canceled;
        bool isMouse = !IsPhone && finger == MOUSE_FINGER;
        return !isMouse || !IsMouseDown;
    }

    /// <summary>
    /// True if a finger or a mouse button was lifted in this frame, and not earlier, for example during a change of scene.
    /// </summary>
    private static bool WasLiftedInThisFrame(int liftedFinger)
    {
        // The caller knows that the finger isn't on the screen any more. Its touch is still listed in the frame in which it
        // was lifted, but not later.
        bool isTouchStillListed = GetTouch(liftedFinger, out _);
        return isTouchStillListed || Input.GetMouseButtonUp(LEFT_BUTTON) || Input.GetMouseButtonUp(RIGHT_BUTTON);
    }

    /// <summary>
    /// True while the left or the right mouse button is pressed. Either button continues a drag, so that the player can
    /// turn the camera with one button and attack with the other.
    /// </summary>
    private static bool IsMouseDown => Input.GetMouseButton(LEFT_BUTTON) || Input.GetMouseButton(RIGHT_BUTTON);

    private void DetectFirstFinger()
    {
        mTouchFinger2 = NO_FINGER;
        if (GetNewTouch(ignoredFinger: NO_FINGER) is { } first)
        {
            mTouchFinger1 = first.Id;
            mLastTouchPos1 = first.Position;
            return;
        }
        if (IsPhone)
            return;
        bool isMousePressed = Input.GetMouseButtonDown(LEFT_BUTTON) || Input.GetMouseButtonDown(RIGHT_BUTTON);
        if (isMousePressed && !IsPointerOverUI(Input.MousePosition))
        {
            mTouchFinger1 = MOUSE_FINGER;
            mLastTouchPos1 = Input.MousePosition;
        }
    }

    /// <summary>Returns a touch that begins in this frame outside the windows, or null.</summary>
    private Touch? GetNewTouch(int ignoredFinger)
    {
        for (int i = 0; i < Input.TouchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            bool isNew = touch.Phase == TouchPhase.Began && touch.Id != ignoredFinger;
            if (isNew && !IsPointerOverUI(touch.Position))
                return touch;
        }
        return null;
    }

    private void SendDrag()
    {
        if (GetTouch(mTouchFinger1, out Touch touch))
        {
            mScene.SendEvent(MgrEvent.OnTouchDrag, [touch.Delta]);
            mLastTouchPos1 = touch.Position;
            return;
        }
        // Ignore the mouse on phones. Its position is that of the first finger, which may be on a window.
        if (IsPhone)
            return;
        mScene.SendEvent(MgrEvent.OnTouchDrag, [Input.MousePosition - mLastTouchPos1]);
        mLastTouchPos1 = Input.MousePosition;
    }

    private void SendZoom()
    {
        if (!GetTouch(mTouchFinger1, out Touch first) || !GetTouch(mTouchFinger2, out Touch second))
            return;
        float distance = Vector2.Distance(first.Position, second.Position);
        float lastDistance = Vector2.Distance(mLastTouchPos1, mLastTouchPos2);
        mScene.SendEvent(MgrEvent.OnTouchZoom, [distance - lastDistance]);
        mLastTouchPos1 = first.Position;
        mLastTouchPos2 = second.Position;
    }
}
