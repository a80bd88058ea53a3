using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Passes key frames to the component that plays the motions.</content>
public static partial class EntityUtil
{
    /// <summary>Sets the key frames of a motion. Without a model or an action, the motion has none.</summary>
    public static void AddActionKey(ModelConfig? model, ActionConfig? action, IAnimation animation) =>
        animation.SetKeyData(model is null || action is null ? null : GetActionKeyFrames(model, action));

    public static void AddBulletKey(ModelConfig? model, BulletConfig? bullet, IAnimation? animation)
    {
        if (model is not null && bullet is not null)
            animation?.SetKeyData(GetBulletKeyFrames(model, bullet));
    }
}
