using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Hands key frames to what plays them.</content>
public static partial class EntityUtil
{
    /// <summary>Without a model or an action there are no key frames, those of the last motion neither.</summary>
    public static void AddActionKey(ModelConfig? model, ActionConfig? action, IAnimation animation) =>
        animation.SetKeyData(model is null || action is null ? null : GetActionKeys(model, action));

    public static void AddBulletKey(ModelConfig? model, BulletConfig? bullet, IAnimation? animation)
    {
        if (model is not null && bullet is not null)
            animation?.SetKeyData(GetBulletKeys(model, bullet));
    }
}
