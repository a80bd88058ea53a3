using Kestrun.Config;

namespace Kestrun.Game;

/// <content>
/// The lists of bundles that are loaded before they are needed. The version file contains them, and the configuration
/// adds more bundles.
/// </content>
public sealed partial class VersionMgr
{
    private string[] mInitPreloadList = [];
    private string[] mLoginPreloadList = [];
    private string[] mLoginPreloadAddList = [];
    private string[] mGamePreloadList = [];
    private string[] mGamePreloadAddList = [];

    /// <summary>The bundles that stay open when the level changes.</summary>
    public string[] mKeepGameLoadList { get; private set; } = [];

    public string[] GetInitPreloadList() => mInitPreloadList;

    /// <summary>
    /// Returns the bundles to load before the login; the last one is the script bundle. As long as the configuration
    /// has added no bundles, each call reads the configuration again.
    /// </summary>
    public string[] GetLoginPreloadList()
    {
        if (mLoginPreloadAddList.Length == 0)
            mLoginPreloadList = [.. mLoginPreloadList.Union(GetLoginAddList()), ResMgr.LUA_AB_NAME];
        return mLoginPreloadList;
    }

    /// <summary>Returns the bundles that the configuration adds to those of the login.</summary>
    public string[] GetLoginAddList()
    {
        if (mLoginPreloadAddList.Length == 0)
            mLoginPreloadAddList = [.. GetBundlesOfGameFunctions(function => function.loginpack).Distinct()];
        return mLoginPreloadAddList;
    }

    /// <summary>
    /// Returns the bundles to load before the first level. Works like <see cref="GetLoginPreloadList"/>.
    /// </summary>
    public string[] GetGamePreloadList()
    {
        if (mGamePreloadAddList.Length == 0)
            mGamePreloadList = [.. mGamePreloadList.Union(GetGamePreloadAddList())];
        return mGamePreloadList;
    }

    /// <summary>Returns the bundles that the configuration adds to those of the first level.</summary>
    public string[] GetGamePreloadAddList()
    {
        if (mGamePreloadAddList.Length > 0)
            return mGamePreloadAddList;
        var names = new List<string>();
        foreach (PackInitConfig pack in GetRecords<PackInitConfig>(ResourceDefine.PackInitCfg))
        {
            names.AddRange(pack.needList ?? []);
            names.AddRange((pack.beleftList ?? []).Except(names));
        }
        names.AddRange(GetBundlesOfGameFunctions(function => function.inpack).Except(names));
        mGamePreloadAddList = [.. names];
        return mGamePreloadAddList;
    }

    /// <summary>Uses the lists of a version file. An empty list doesn't replace the one in use.</summary>
    private void SetPreloadLists(VersionFile file)
    {
        mInitPreloadList = ChooseList(file.init_preload_list, mInitPreloadList);
        mLoginPreloadList = ChooseList(file.login_preload_list, mLoginPreloadList);
        mGamePreloadList = ChooseList(file.game_preload_list, mGamePreloadList);
        mKeepGameLoadList = ChooseList(file.keep_game_preload_list, mKeepGameLoadList);
        // Clear the added bundles, so that the next calls of the getters read the configuration again.
        mLoginPreloadAddList = [];
        mGamePreloadAddList = [];

        static string[] ChooseList(string[]? newList, string[] oldList) =>
            newList is null || newList.Length == 0 ? oldList : newList;
    }

    /// <summary>Returns the bundles of those functions of the game for which the condition is true.</summary>
    private static IEnumerable<string> GetBundlesOfGameFunctions(Func<FuncAssetsConfig, bool> isWanted) =>
        GetRecords<FuncAssetsConfig>(ResourceDefine.FuncAssetsCfg)
            .Where(isWanted)
            .SelectMany(function => (function.vcList ?? []).Concat(function.widgetList ?? []));

    private static IEnumerable<T> GetRecords<T>(string table) =>
        ConfigHelper.GetConfigsDict(table)?.Values.OfType<T>() ?? [];
}
