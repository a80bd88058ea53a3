using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>A monster that shows each model of the table "model", one after the other.</summary>
internal sealed class ModelPreview
{
    private const int MONSTER_ID = 1004101;
    /// <summary>The maximum distance between the monster and the given position along each axis, in metres.</summary>
    private const int DISTANCE = 5;

    private readonly Queue<int> mModelList = new(
        ConfigHelper.GetConfigs(ResourceDefine.ModelCfg).OfType<ModelConfig>().Select(row => row.modelId).Order());
    /// <summary>The ID of the monster, or 0 if it doesn't exist.</summary>
    private long curEntityID;
    private EntityData? mEntityData;

    /// <summary>The number of models that haven't been shown yet.</summary>
    public int RemainingCount => mModelList.Count;

    /// <summary>
    /// Shows the next model. Must be called in each frame. The first calls only create the monster and wait for its
    /// data.
    /// </summary>
    /// <param name="position">The monster is created near this position.</param>
    /// <returns>True if the monster shows another model.</returns>
    public bool ShowNext(Vector3 position)
    {
        if (curEntityID == 0)
        {
            var offset = new Vector3(
                RandomHelper.RandomInt(max: DISTANCE, min: -DISTANCE), 0, RandomHelper.RandomInt(max: DISTANCE, min: -DISTANCE));
            curEntityID = SceneHelper.CreateEntity(
                EntityType.Monster, MONSTER_ID, position + offset, name: "", bRobot: false, aiName: "");
            return false;
        }
        // Wait until the scene has the monster's data.
        if (mEntityData is null)
        {
            mEntityData = SceneHelper.GetEntityData(curEntityID);
            return false;
        }
        if (!mModelList.TryDequeue(out int model))
            return false;
        mEntityData.outlook.curModel = model;
        return true;
    }

    /// <summary>
    /// Removes the monster. The next call of <see cref="ShowNext"/> creates another one, which continues with the next
    /// model.
    /// </summary>
    public void RemoveMonster()
    {
        if (curEntityID != 0)
            GlobalContext.sceneManager.RemoveEntity(curEntityID);
        curEntityID = 0;
        mEntityData = null;
    }
}
