using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <content>
/// Ends the managers when the player quits, logs in again or has lost the connection. The order of the calls matters.
/// </content>
public static partial class GlobalContext
{
    /// <summary>Ends all managers because the player quits.</summary>
    public static void Clean()
    {
        DoClean(flowManager);
        DoClean(loginManager);
        DoClean(networkManager);
        DoClean(protoManager);
        SpCache.Instance.DoClean();
        CleanFlowMgrs();
        DoClean(resMgr);
        DestroyRoots();
        EngineObject.Destroy(audioBgm);
        if (logManager != null)
            logManager.Destroy();
        ManagerRoot.Close();
        currContextType = ContextType.None;
    }

    /// <summary>Ends the player's session, so that the player can log in again.</summary>
    /// <param name="bReset">
    /// True to end the scripts, the scene and the test cases too, and to release all assets.
    /// </param>
    public static void Relogin(bool bReset)
    {
        if (tweenManager != null)
            tweenManager.DoClean();
        DoClean(flowManager);
        DoClean(loginManager);
        DoClean(networkManager);
        DoClean(protoManager);
        DoClean(httpManager);
        DoClean(platformManager);
        DoClean(downloadMgr);
        if (bReset)
        {
            CleanFlowMgrs();
            DoClean(resMgr);
        }
        DestroyRoots();
        EngineObject.Destroy(gameParent);
    }

    /// <summary>Cleans up after the connection was lost. The game itself goes on.</summary>
    public static void Reconnect()
    {
        DoClean(loginManager);
        flowManager.LogoutFlow();
        DoClean(networkManager);
        DoClean(protoManager);
        DoClean(httpManager);
        resMgr.DoReconnectClean();
    }

    public static void CleanFlowMgrs()
    {
        CleanAndDelete(caseManager);
        CleanAndDelete(luaManager);
        CleanAndDelete(sceneManager);
    }

    private static void DestroyRoots()
    {
        EngineObject.Destroy(poolParent);
        EngineObject.Destroy(modelParent);
        EngineObject.Destroy(effectParent);
    }

    private static void DoClean<T>(KxSingleton<T> manager) where T : KxSingleton<T>
    {
        if (manager != null)
            manager.DoClean();
    }

    private static void CleanAndDelete(FrameBehaviour manager)
    {
        if (manager == null)
            return;
        manager.DoClean();
        manager.Delete();
    }
}
