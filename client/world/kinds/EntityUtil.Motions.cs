using Kestrun.Config;

namespace Kestrun.Data;

/// <content>The motions that belong to each state.</content>
public static partial class EntityUtil
{
    private static Dictionary<string, int>? mMotionDic;
    private static HashSet<int>? mNotCrossDic;

    /// <summary>Returns the state that a motion belongs to, or 0 if there is none.</summary>
    public static int GetState(string? motionName)
    {
        mMotionDic ??= ReadMotionStates();
        return motionName is null ? State.NONE : mMotionDic.GetValueOrDefault(motionName);
    }

    /// <summary>Returns whether the next motion is blended with the last one in this state.</summary>
    public static bool IsCrossFade(int state)
    {
        mNotCrossDic ??= [.. GetParameterValues("notCrossFadeState").Select(State.GetStateID)];
        return !mNotCrossDic.Contains(state);
    }

    /// <summary>Returns the motions of a state, starting with the default one.</summary>
    public static string[]? GetMotion(int stateID) =>
        ConfigHelper.GetConfig<StateMotionMapConfig>(ResourceDefine.StateMotionMapCfg, State.GetStateName(stateID))
            ?.motionName;

    private static void ClearMotionCaches()
    {
        mMotionDic = null;
        mNotCrossDic = null;
    }

    /// <summary>Maps each motion to its state. If several states use the same motion, the first state counts.</summary>
    private static Dictionary<string, int> ReadMotionStates()
    {
        Dictionary<string, int> states = [];
        foreach (KxConfig row in ConfigHelper.GetConfigs(ResourceDefine.StateMotionMapCfg))
        {
            if (row is not StateMotionMapConfig { motionName: { } motions } map)
                continue;
            int id = State.GetStateID(map.state);
            if (id == State.NONE)
                continue;
            foreach (string motion in motions)
                states.TryAdd(motion, id);
        }
        return states;
    }
}
