using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Something that somebody wears and that follows him.</summary>
public sealed class FollowEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void InitComponent() =>
        AddComponents(new KxAnimation(), new KxListener(), new KxModel(), new KxMaterial());

    protected override void GenEntityConfig()
    {
        int item = (int)mEntityData.coreData.configID;
        var config = new EntityConfig();
        mConfigData = config;
        if (ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, item) is { } row)
            config.modelId = row.model1;
        else
            LogHelper.Error("FollowEntity:GenEntityConfig() can't find id = " + item);
    }

    protected override void UpdateShadow() { }
}
