using Kestrun.Game;

namespace Kestrun;

/// <summary>Creates and starts tweens with the client's tween manager.</summary>
public static class EffectHelper
{
    public static BaseTween? CreateTween(TweenType type) => TweenManager.Instance.CreateTween(type);

    public static TweenHandle ExecuteTween(BaseTween tween) => TweenManager.Instance.ExecuteTween(tween);
}
