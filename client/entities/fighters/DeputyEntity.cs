using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A second fighter of a player's, who wears things as he does.</summary>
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
            long life = data.coreProp.GetLongProp(PropDefine.hpMax);
            data.coreProp.SetProp(PropDefine.hp, life);
            data.isDead = life == 0;
            SetParamValue(ParamConst.N_HP, life);
            if (mConfigData is DeputyConfig row)
                CreatGestSkills([.. row.skillIds ?? [], row.normalSkillId]);
        }
        SetCurState(State.STAND);
    }

    public override void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ClickData way = NoteWay(targetPos);
        base.MoveToPoint(targetPos, isForce, isIngroneObstruct);
        way.DirtyData();
    }

    /// <summary>Another body wears nothing of it at first, and a beast never does.</summary>
    protected override void UpdateOutLook(OutLookData outlook)
    {
        int before = mModelID;
        base.UpdateOutLook(outlook);
        if (before != mModelID)
            mWardrobe.Forget();
        if (mFightData is not { cosPlayData.afterID: > 0 } && mWardrobe.Update(outlook))
            SetParamValue(ParamConst.B_ATTACK, false);
        mEntityData.modelData.modelId = outlook.curModel;
        OnEquipEffectChange();
    }

    public override void Uninit()
    {
        base.Uninit();
        mWardrobe.Forget();
    }
}
