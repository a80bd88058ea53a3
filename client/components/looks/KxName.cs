using System.Globalization;
using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// Moves the name plate of an entity. The scripts for the interface create the plates and name them after the IDs of
/// the entities.
/// </summary>
public sealed class KxName() : KxComponent(COM_NAME), IName
{
    private const float MIN_MOVE = 0.01f;

    /// <summary>
    /// A position outside of every screen. A hidden plate is moved there, because that is cheaper than deactivating it.
    /// </summary>
    private static readonly Vector2 mHiddenPosition = new(9999, 9999);

    private string mPlateName = "";
    private RectTransform? mPlate;
    private Vector2 mLastPos = mHiddenPosition;

    public override void Loop()
    {
        if (mPlate != null || GlobalContext.nameParent == null)
            return;
        mPlate = GlobalContext.nameParent.Transform.Find(mPlateName) as RectTransform;
        // Make the next update set the position of the new plate, even if the entity hasn't moved.
        mLastPos = mHiddenPosition;
    }

    public void UpdatePos(Vector3 position)
    {
        if (mPlate == null)
            return;
        Vector2 platePosition = WindowHelper.WorldToUIPos(position);
        if (MathHelper.Vector2Equal(platePosition, mLastPos, MIN_MOVE))
            return;
        mLastPos = platePosition;
        mPlate.AnchoredPosition = platePosition;
    }

    public void SetVisible(bool isShow)
    {
        if (mPlate == null)
            return;
        if (isShow)
        {
            // The next update moves the plate back to the entity.
            mPlate.SceneObject.SetActive(true);
        }
        else if (mPlate.SceneObject.ActiveSelf)
        {
            // Move the plate out of the screen, which is cheaper than deactivating it.
            mLastPos = mHiddenPosition;
            mPlate.AnchoredPosition = mHiddenPosition;
        }
    }

    protected override void Init() => mPlateName = mID.ToString(CultureInfo.InvariantCulture);

    protected override void UnInit()
    {
        SetVisible(false);
        mPlate = null;
        mLastPos = mHiddenPosition;
    }
}
