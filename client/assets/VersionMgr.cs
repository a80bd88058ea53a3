namespace Kestrun.Game;

/// <summary>Knows which version of each file lies in the package, on the disk and on the server.</summary>
public sealed class VersionMgr : KxSingleton<VersionMgr>
{
    public ulong GetUseResVersion() => 0;
    public ulong GetCodeVersion() => 0;
}
