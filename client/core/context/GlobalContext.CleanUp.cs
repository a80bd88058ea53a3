using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <content>What ends when the player quits, logs in anew or has lost the connection, in its order.</content>
public static partial class GlobalContext
{
    /// <summary>Ends everything, for quitting.</summary>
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

    /// <summary>Forgets the player, so that the start-up chain can begin again.</summary>
    /// <param name="bReset">End the logic managers and drop all assets too.</param>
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

    /// <summary>Lets go of the lost connection; the game itself stays.</summary>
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
        End(caseManager);
        End(luaManager);
        End(sceneManager);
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

    private static void End(FrameBehaviour manager)
    {
        if (manager == null)
            return;
        manager.DoClean();
        manager.Delete();
    }
}
