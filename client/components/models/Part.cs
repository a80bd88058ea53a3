namespace Kestrun.Com;

/// <summary>One of the meshes that make an avatar.</summary>
public sealed class Part
{
    public const string HEAD = "head";
    public const string BODY = "body";
    public const string R_WEAPON = "weaponRight";
    public const string L_WEAPON = "weaponLeft";
    public const string MOUNT = "mount";
}
