using Engine;

namespace Kestrun.Game;

/// <summary>
/// Keeps the battery's level, in percent, for the scripts to show. Where nobody can tell, it is full.
/// </summary>
public sealed class ToolManager : KxSingleton<ToolManager>
{
    private const int FULL = 100;
    private const float FIRST_DELAY = 5;
    private const float PERIOD = 180;

    public int batteryLevel { get; private set; } = FULL;

    public override void Init() => Every(FIRST_DELAY, PERIOD, UpdataBattery);

    public void UpdataBattery()
    {
        if (App.Platform == AppPlatform.Android)
            batteryLevel = PlatformAndroid.CurrentActivity?.Call("getBattleLevel") as int? ?? FULL;
    }
}
