using Engine;

namespace Kestrun.Game;

/// <summary>
/// Provides the battery level in percent for the scripts. Where the device doesn't report it, the battery counts as
/// full.
/// </summary>
public sealed class ToolManager : KxSingleton<ToolManager>
{
    private const int FULL_BATTERY = 100;
    private const float FIRST_DELAY = 5;
    private const float UPDATE_PERIOD = 180;

    public int batteryLevel { get; private set; } = FULL_BATTERY;

    public override void Init() => CallRepeatedly(FIRST_DELAY, UPDATE_PERIOD, UpdataBattery);

    public void UpdataBattery()
    {
        if (App.Platform != AppPlatform.Android)
            return;
        var level = PlatformAndroid.CurrentActivity?.Call("getBattleLevel") as int?;
        batteryLevel = level ?? FULL_BATTERY;
    }
}
