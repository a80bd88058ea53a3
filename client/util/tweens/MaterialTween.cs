using Engine;

namespace Kestrun;

/// <summary>
/// A tween that changes a number in a material. It ends early if the material is destroyed or doesn't have the
/// property.
/// </summary>
public sealed class MaterialTween() : BaseTween(TweenType.Material)
{
    private Material? mMat;
    private int mProperty;
    private float mFrom;
    private float mTo;
    private float mTime;
    private EaseType mEaseType;

    public void SetParam(Material? material, string property, float from, float to, float time, EaseType easeType)
    {
        mMat = material;
        mProperty = Shader.GetPropertyId(property);
        mFrom = from;
        mTo = to;
        mTime = time;
        mEaseType = easeType;
    }

    protected override void OnStep()
    {
        if (mMat == null || !mMat.Has(mProperty))
        {
            finished = true;
            return;
        }
        finished = HasPassed(mTime);
        mMat.Set(mProperty, finished ? mTo : TweenUtil.EaseValue(mEaseType, mFrom, mTo, time, mTime));
    }

    public override void Clear()
    {
        base.Clear();
        mMat = null;
    }
}
