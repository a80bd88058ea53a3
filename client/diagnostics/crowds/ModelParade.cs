using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>One beast that shows each model of the table "model" in turn.</summary>
internal sealed class ModelParade
{
    private const int MONSTER = 1004101;
    private const int DISTANCE = 5;

    private readonly Queue<int> mModelList = new(
        ConfigHelper.GetConfigs(ResourceDefine.ModelCfg).OfType<ModelConfig>().Select(row => row.modelId).Order());
    /// <summary>0 for none.</summary>
    private long curEntityID;
    private EntityData? mEntityData;

    /// <summary>Models that it hasn't shown yet.</summary>
    public int Left => mModelList.Count;

    /// <summary>
    /// Brings in the beast, then waits for it, then lets it show the next model: one of these in each frame.
    /// </summary>
    /// <param name="place">Near which it is to stand.</param>
    /// <returns>True with each model.</returns>
    public bool ShowNext(Vector3 place)
    {
        if (curEntityID == 0)
        {
            var offset = new Vector3(RandomHelper.RandomInt(DISTANCE, -DISTANCE), 0, RandomHelper.RandomInt(DISTANCE, -DISTANCE));
            curEntityID = SceneHelper.CreateEntity(EntityType.Monster, MONSTER, place + offset, "", false, "");
        }
        else if (mEntityData is null)
            mEntityData = SceneHelper.GetEntityData(curEntityID);
        else if (mModelList.TryDequeue(out int model))
        {
            mEntityData.outlook.curModel = model;
            return true;
        }
        return false;
    }

    /// <summary>Takes the beast away. Another one goes on where it was.</summary>
    public void End()
    {
        if (curEntityID != 0)
            GlobalContext.sceneManager.RemoveEntity(curEntityID);
        curEntityID = 0;
        mEntityData = null;
    }
}
