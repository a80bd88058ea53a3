using Engine;
using Kestrun;
using Kestrun.Effect;

/// <summary>
/// Draws reflections on water all the time, for scenes without a hero. The component belongs to the water object itself.
/// </summary>
public sealed class ReflectionTexDrawer : Behaviour
{
    public bool enable = true;
    /// <summary>Metres from the object up to the plane of the reflection.</summary>
    public float reflectionPlaneOffset = 0.1f;

    private readonly PlanarMirror mMirror = new();
    private SceneObject? mReflectionGO;

    public void CheckReflectionGO()
    {
        SceneObject.Tag = ReflectionEffect.TAG;
        if (mReflectionGO == null)
            mReflectionGO = SceneObject.FindTagged(ReflectionEffect.TAG);
    }

    [Given]
    public void EnableRlectionTex(bool isEnabled)
    {
        enable = isEnabled;
        CheckReflectionGO();
    }

    public void Clear()
    {
        mMirror.Clear();
        CheckReflectionGO();
    }

    protected override void OnFrame()
    {
        if (!enable)
        {
            // Clear the reflection; otherwise the water would continue to show the last one.
            mMirror.Clear();
            return;
        }
        CheckReflectionGO();
        bool hasCamera = mMirror.Render(mReflectionGO!, reflectionPlaneOffset);
        if (!hasCamera)
        {
            // The message means: "There is no camera in the scene. Please add one first."
            LogHelper.Error("场景中没有摄像机, 请先加上摄像机.");
        }
    }

    protected override void OnDisabled() => mMirror.Clear();
}
