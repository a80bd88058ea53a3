using System.Globalization;
using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// Keeps the plate with an entity's name above it. The interface makes the plates; an entity's one is called by its id.
/// </summary>
public sealed class KxName() : KxComponent(COM_NAME), IName
{
    private const float NEAR = 0.01f;

    /// <summary>Outside of every screen. A plate goes there instead of being switched off and on.</summary>
    private static readonly Vector2 mAway = new(9999, 9999);

    private string mPlateName = "";
    private RectTransform? mPlate;
    private Vector2 mLastPos = mAway;

    public override void Loop()
    {
        if (mPlate != null || GlobalContext.nameParent == null)
            return;
        mPlate = GlobalContext.nameParent.Transform.Find(mPlateName) as RectTransform;
        // It isn't where the last one was.
        mLastPos = mAway;
    }

    public void UpdatePos(Vector3 position)
    {
        if (mPlate == null)
            return;
        Vector2 place = WindowHelper.WorldToUIPos(position);
        if (!MathHelper.Vector2Equal(place, mLastPos, NEAR))
            mPlate.AnchoredPosition = mLastPos = place;
    }

    public void SetVisible(bool isShow)
    {
        if (mPlate == null)
            return;
        if (isShow)
            mPlate.SceneObject.SetActive(true);
        else if (mPlate.SceneObject.ActiveSelf)
            mPlate.AnchoredPosition = mLastPos = mAway;
    }

    protected override void Init() => mPlateName = mID.ToString(CultureInfo.InvariantCulture);

    protected override void UnInit()
    {
        SetVisible(false);
        mPlate = null;
        mLastPos = mAway;
    }
}
