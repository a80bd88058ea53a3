using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Which motions belong to which state.</content>
public static partial class EntityUtil
{
    private static Dictionary<string, int>? mMotionDic;
    private static HashSet<int>? mNotCrossDic;

    /// <returns>The state that a motion stands for; 0 for none.</returns>
    public static int GetState(string? motionName)
    {
        mMotionDic ??= ReadMotions();
        return motionName is null ? State.NONE : mMotionDic.GetValueOrDefault(motionName);
    }

    /// <summary>Whether the next motion of somebody in this state grows out of the last one.</summary>
    public static bool IsCrossFade(int state)
    {
        mNotCrossDic ??= [.. GetPieces("notCrossFadeState").Select(State.GetStateID)];
        return !mNotCrossDic.Contains(state);
    }

    /// <returns>The motions of a state, the usual one first.</returns>
    public static string[]? GetMotion(int stateID) =>
        ConfigHelper.GetConfig<StateMotionMapConfig>(ResourceDefine.StateMotionMapCfg, State.GetStateName(stateID))
            ?.motionName;

    private static void ClearMotions()
    {
        mMotionDic = null;
        mNotCrossDic = null;
    }

    /// <summary>The first state that names a motion has it.</summary>
    private static Dictionary<string, int> ReadMotions()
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
