using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Follows its master and helps him. Nothing can hurt it.</summary>
public sealed class PetEntity(SceneManager scene) : FightEntity(scene)
{
    private PetConfig? mPetConfig;

    protected override void InitComponent()
    {
        base.InitComponent();
        AddComponents(new PetSM());
    }

    /// <summary>Its model is the one that it wears.</summary>
    protected override void GenEntityConfig()
    {
        mPetConfig = GetRow<PetConfig>(ResourceDefine.PetAttrCfg);
        if (mPetConfig is null)
            return;
        mPetConfig.configId = mPetConfig.id;
        mPetConfig.modelId = 0;
        mConfigData = mPetConfig;
    }
}
