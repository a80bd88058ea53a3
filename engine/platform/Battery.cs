using System.Globalization;

namespace Engine;

/// <summary>Reads the machine's battery where the system shows it as a file.</summary>
internal static class Battery
{
    private const string SUPPLIES = "/sys/class/power_supply";

    /// <summary>0 to 1, or −1 where there is none.</summary>
    public static float Level()
    {
        if (!Directory.Exists(SUPPLIES))
            return -1;

        foreach (string supply in Directory.EnumerateDirectories(SUPPLIES, "BAT*"))
        {
            string file = Path.Combine(supply, "capacity");
            if (File.Exists(file))
                return int.Parse(File.ReadAllText(file), CultureInfo.InvariantCulture) / 100f;
        }
        return -1;
    }
}
