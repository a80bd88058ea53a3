using System.Collections;
using Engine;

/// <summary>Ends the object that has it after some time, for good.</summary>
public sealed class SfxDestroy : Behaviour
{
    /// <summary>Seconds; 0 for never.</summary>
    public float destoryTime;

    protected override void OnStart()
    {
        if (destoryTime > 0)
            StartRoutine(End());
    }

    private IEnumerator End()
    {
        yield return Wait.Seconds(destoryTime);
        Destroy(SceneObject);
    }
}
