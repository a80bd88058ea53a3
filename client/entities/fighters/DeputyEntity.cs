using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A deputy: a second fighter that belongs to a player. It can wear items, as the player can.</summary>
public sealed class DeputyEntity(SceneManager scene) : FightEntity(scene)
{
    private Wardrobe mWardrobe = null!;

    protected override void InitComponent()
    {
        var model = new PlayerModel();
        mWardrobe = new(model);
        AddComponents(
            new KxBehit(), new KxAttack(), new KxMaterial(), new KxListener(), new KxAudio(), new KxAnimation(),
            new KxMove(), new KxTrack(), new KxName(), new KxHud(), new KxEffect(), new DeputySM(), model);
    }

    protected override void GenEntityConfig() => mConfigData = GetRow<DeputyConfig>(ResourceDefine.DeputyCfg);

    public override void Init()
    {
        base.Init();
        var data = (DeputyData)mEntityData;
        data.UpdatePropData();
        if (data.IsSingleMode())
        {
            long health = data.coreProp.GetLongProp(PropDefine.hpMax);
            data.coreProp.SetProp(PropDefine.hp, health);
            data.isDead = health == 0;
            SetParamValue(ParamConst.N_HP, health);
            if (mConfigData is DeputyConfig row)
                AddFeaturesOfSkills([.. row.skillIds ?? [], row.normalSkillId]);
        }
        SetCurState(State.STAND);
    }

    public override void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ClickData walk = RecordWalk(targetPos);
        base.MoveToPoint(targetPos, isForce, isIngroneObstruct);
        walk.DirtyData();
    }

    /// <summary>
    /// Updates the model and the clothes. A new model gets all clothes again. A deputy that is transformed into a
    /// monster wears no clothes.
    /// </summary>
    protected override void UpdateOutLook(OutLookData outlook)
    {
        int previousModel = mModelID;
        base.UpdateOutLook(outlook);
        if (mModelID != previousModel)
            mWardrobe.Reset();
        bool isTransformed = mFightData is { cosPlayData.afterID: > 0 };
        if (!isTransformed)
        {
            // A change of weapons ends the current attack.
            bool hasNewWeapons = mWardrobe.Update(outlook);
            if (hasNewWeapons)
                SetParamValue(ParamConst.B_ATTACK, false);
        }
        mEntityData.modelData.modelId = outlook.curModel;
        OnEquipEffectChange();
    }

    public override void Uninit()
    {
        base.Uninit();
        mWardrobe.Reset();
    }
}
