using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>The bundle of the scripts.</content>
public partial class ResMgr
{
    private const string LUA_AB = "lua.assets";

    private Bundle? mLuaAB;
    private long mLoadABsUId;

    /// <summary>The scripts' chunks by module key. They outlive the script host.</summary>
    public Dictionary<string, byte[]> luaCaches { get; } = [];

    /// <summary>A new number each time, for a batch of bundles.</summary>
    public long loadABsUId => ++mLoadABsUId;

    public IEnumerator LoadLuaAB(long uid)
    {
        string file = Path.Combine(PackageFolder, LUA_AB);
        if (!File.Exists(file))
            yield break;
        BundleRequest request = Bundle.OpenAsync(file);
        yield return request;
        mLuaAB = request.Bundle;
    }

    public Bundle? GetLuaAB() => mLuaAB;

    public void UnloadLuaAB()
    {
        if (mLuaAB != null)
            mLuaAB.Close(true);
        mLuaAB = null;
    }
}
