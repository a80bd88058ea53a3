using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Tells the scripts what the player does outside the windows: whom he taps, how he drags, how far he spreads two fingers.
/// On a desktop the mouse does it.
/// </summary>
public sealed class TouchMgr(SceneManager scene) : BaseMgr(scene, nameof(TouchMgr))
{
    private const int NO_FINGER = -1;
    private const int MOUSE_FINGER = 0;
    private const int LEFT = 0;
    private const int RIGHT = 1;

    private readonly SceneManager mScene = scene;
    private readonly List<RayHit> mHits = [];
    private readonly List<SceneObject> mElements = [];
    private Vector2 mLastTouchPos1;
    private Vector2 mLastTouchPos2;
    private int mTouchFinger1 = NO_FINGER;
    private int mTouchFinger2 = NO_FINGER;
    private bool mIsLocked;

    /// <summary>Phones have no mouse.</summary>
    private static bool IsPhone => App.Platform is AppPlatform.IOS or AppPlatform.Android;

    public override void OnLoop()
    {
        try
        {
            FollowFingers();
            if (!Input.GetMouseButtonDown(LEFT) &&
                (Input.TouchCount == 0 || Input.GetTouch(0).Phase != TouchPhase.Began))
                return;
            Vector2 place = Input.MousePosition;
            if (IsPointerOverUI(place))
                mScene.SendEvent(MgrEvent.OnTouchScreen, [new Vector3(place, 0)]);
            else
                TouchScene(place);
        }
        catch (Exception e)
        {
            LogHelper.Error($"TouchMgr OnLoop() error = {e.Message}");
        }
    }

    /// <summary>Nobody can be tapped until it is undone.</summary>
    public void SetLock(bool isLocked) => mIsLocked = isLocked;

    /// <summary>
    /// Tells of whoever is seen first at a place of the screen, but for the hero; where there is nobody, of the ground.
    /// </summary>
    public void TouchScene(Vector2 place)
    {
        Camera? camera = GlobalContext.mainCamera;
        if (mIsLocked || camera == null)
            return;
        Ray ray = RayThrough(camera, place);
        if (FindAlong(ray) is [long first, ..])
            mScene.SendEvent(MgrEvent.OnTouchEntity, first);
        else if (Physics.Raycast(ray, out RayHit ground, layers: Layers.Mask("GroundNormal")))
            mScene.SendEvent(MgrEvent.OnTouchGround, [ground.Point.X, ground.Point.Y, ground.Point.Z]);
    }

    /// <summary>All who are seen at a place of the screen or hidden behind those, the nearest first, but for the hero.</summary>
    public long[] FindAll(Vector2 place) => GlobalContext.mainCamera.OrNull() is { } camera ? FindAlong(RayThrough(camera, place)) : [];

    public bool IsPointerOverUI(Vector2 place)
    {
        if (Gui.Covers(place))
            return true;
        EventSystem? events = EventSystem.Current;
        if (events == null)
            return false;
        events.RaycastAll(place, mElements);
        return mElements.Count > 0;
    }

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

    /// <summary>The world may be drawn at another resolution than the screen's.</summary>
    private static Ray RayThrough(Camera camera, Vector2 place)
    {
        Vector2 part = place / new Vector2(Screen.Width, Screen.Height);
        Vector3 start = camera.ViewportToWorld(new Vector3(part, camera.Near));
        return new Ray(start, Vector3.Normalize(camera.ViewportToWorld(new Vector3(part, camera.Near + 1)) - start));
    }

    private long[] FindAlong(Ray ray)
    {
        List<long> found = [];
        Physics.RaycastAll(ray, mHits, layers: Layers.Mask("Entity"));
        foreach (RayHit hit in mHits)
        {
            // Boxes are for fights.
            DataBehaviour? who =
                hit.Collider is CapsuleCollider ? hit.Collider.SceneObject.GetComponent<DataBehaviour>() : null;
            if (who != null && !mScene.IsHero(who.id) && mScene.IsEntityVisible(who.id, checkHide: false) && !found.Contains(who.id))
                found.Add(who.id);
        }
        return [.. found];
    }

    private void FollowFingers()
    {
        if (IsLifted(mTouchFinger1) || IsLifted(mTouchFinger2))
            ClearTouchFinger();
        if (mTouchFinger1 == NO_FINGER)
            FindFirst();
        if (mTouchFinger1 == NO_FINGER)
            return;
        // It may have come down in the same frame.
        if (mTouchFinger2 == NO_FINGER && FindNew(mTouchFinger1) is { } second)
            (mTouchFinger2, mLastTouchPos2) = (second.Id, second.Position);
        if (mTouchFinger2 == NO_FINGER)
            Drag();
        else
            Zoom();
    }

    private static bool IsLifted(int finger) => finger != NO_FINGER && (GetTouch(finger, out Touch touch)
        ? touch.Phase is TouchPhase.Ended or TouchPhase.Canceled
        : IsPhone || finger != MOUSE_FINGER || !IsMouseDown);

    /// <summary>Whoever looks about with one button may strike with the other.</summary>
    private static bool IsMouseDown => Input.GetMouseButton(LEFT) || Input.GetMouseButton(RIGHT);

    private void FindFirst()
    {
        mTouchFinger2 = NO_FINGER;
        if (FindNew(NO_FINGER) is { } first)
            (mTouchFinger1, mLastTouchPos1) = (first.Id, first.Position);
        else if (!IsPhone && (Input.GetMouseButtonDown(LEFT) || Input.GetMouseButtonDown(RIGHT)) &&
            !IsPointerOverUI(Input.MousePosition))
            (mTouchFinger1, mLastTouchPos1) = (MOUSE_FINGER, Input.MousePosition);
    }

    /// <summary>A touch that begins now, outside the windows.</summary>
    private Touch? FindNew(int otherThan)
    {
        for (int i = 0; i < Input.TouchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (touch.Phase == TouchPhase.Began && touch.Id != otherThan && !IsPointerOverUI(touch.Position))
                return touch;
        }
        return null;
    }

    private void Drag()
    {
        if (GetTouch(mTouchFinger1, out Touch touch))
        {
            mScene.SendEvent(MgrEvent.OnTouchDrag, [touch.Delta]);
            mLastTouchPos1 = touch.Position;
            return;
        }
        // The mouse is wherever the first finger is, and that may be on a window.
        if (IsPhone)
            return;
        mScene.SendEvent(MgrEvent.OnTouchDrag, [Input.MousePosition - mLastTouchPos1]);
        mLastTouchPos1 = Input.MousePosition;
    }

    private void Zoom()
    {
        if (!GetTouch(mTouchFinger1, out Touch first) || !GetTouch(mTouchFinger2, out Touch second))
            return;
        float now = Vector2.Distance(first.Position, second.Position);
        mScene.SendEvent(MgrEvent.OnTouchZoom, [now - Vector2.Distance(mLastTouchPos1, mLastTouchPos2)]);
        (mLastTouchPos1, mLastTouchPos2) = (first.Position, second.Position);
    }
}
