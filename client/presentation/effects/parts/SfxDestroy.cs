using System.Collections;
using Engine;

/// <summary>Destroys the object to which it belongs after some time.</summary>
public sealed class SfxDestroy : Behaviour
{
    /// <summary>Seconds until the object is destroyed; 0 for never.</summary>
    public float destoryTime;

    protected override void OnStart()
    {
        if (destoryTime > 0)
            StartRoutine(DestroyLater());
    }

    private IEnumerator DestroyLater()
    {
        yield return Wait.Seconds(destoryTime);
        Destroy(SceneObject);
    }
}
