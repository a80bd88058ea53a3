using Kestrun.Config;

namespace Kestrun.Game;

/// <content>
/// Which bundles load ahead, and when: the lists of the version file, and what the configuration adds to them.
/// </content>
public sealed partial class VersionMgr
{
    private string[] mInitPreloadList = [];
    private string[] mLoginPreloadList = [];
    private string[] mLoginPreloadAddList = [];
    private string[] mGamePreloadList = [];
    private string[] mGamePreloadAddList = [];

    /// <summary>Never closed between two levels.</summary>
    public string[] mKeepGameLoadList { get; private set; } = [];

    public string[] GetInitPreloadList() => mInitPreloadList;

    /// <summary>With the scripts at its end. Built anew until the configuration has additions.</summary>
    public string[] GetLoginPreloadList()
    {
        if (mLoginPreloadAddList.Length == 0)
            mLoginPreloadList = [.. mLoginPreloadList.Union(GetLoginAddList()), ResMgr.LUA_AB_NAME];
        return mLoginPreloadList;
    }

    public string[] GetLoginAddList()
    {
        if (mLoginPreloadAddList.Length == 0)
            mLoginPreloadAddList = [.. FunctionAssets(function => function.loginpack).Distinct()];
        return mLoginPreloadAddList;
    }

    public string[] GetGamePreloadList()
    {
        if (mGamePreloadAddList.Length == 0)
            mGamePreloadList = [.. mGamePreloadList.Union(GetGamePreloadAddList())];
        return mGamePreloadList;
    }

    public string[] GetGamePreloadAddList()
    {
        if (mGamePreloadAddList.Length > 0)
            return mGamePreloadAddList;
        var names = new List<string>();
        foreach (PackInitConfig pack in Records<PackInitConfig>(ResourceDefine.PackInitCfg))
        {
            names.AddRange(pack.needList ?? []);
            names.AddRange((pack.beleftList ?? []).Except(names));
        }
        names.AddRange(FunctionAssets(function => function.inpack).Except(names));
        return mGamePreloadAddList = [.. names];
    }

    private void TakePreloadLists(VersionFile file)
    {
        mInitPreloadList = Choose(file.init_preload_list, mInitPreloadList);
        mLoginPreloadList = Choose(file.login_preload_list, mLoginPreloadList);
        mGamePreloadList = Choose(file.game_preload_list, mGamePreloadList);
        mKeepGameLoadList = Choose(file.keep_game_preload_list, mKeepGameLoadList);
        // The configuration's additions come to the new lists too, and may have changed with them.
        mLoginPreloadAddList = mGamePreloadAddList = [];

        static string[] Choose(string[]? list, string[] otherwise) => list is { Length: > 0 } ? list : otherwise;
    }

    private static IEnumerable<string> FunctionAssets(Func<FuncAssetsConfig, bool> isWanted) =>
        Records<FuncAssetsConfig>(ResourceDefine.FuncAssetsCfg)
            .Where(isWanted)
            .SelectMany(function => (function.vcList ?? []).Concat(function.widgetList ?? []));

    private static IEnumerable<T> Records<T>(string table) =>
        ConfigHelper.GetConfigsDict(table)?.Values.OfType<T>() ?? [];
}
