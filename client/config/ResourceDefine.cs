namespace Kestrun;

/// <summary>
/// The names of the tables, schemas and texts that the client loads, and the paths of the assets that it uses directly.
/// </summary>
public static class ResourceDefine
{
    public const string LoadingMsg = "loadingmsg";
    public const string MaterialCfg = "material";
    public const string SoundCfg = "sound";
    public const string LoadingPicture = "loadingpicture";
    public const string ResourceCfg = "initial_package";
    public const string AbListCfg = "ablist";
    public const string PackInitCfg = "packInitList";
    public const string FuncAssetsCfg = "functionablist";
    public const string BehitEffectCfg = "behit_effect";
    public const string BuffCfg = "buff";
    public const string BuffEffectCfg = "buff_effect";
    public const string EffectCfg = "effect";
    public const string FeatureCfg = "feature";
    public const string FeatureJudgeCfg = "feature_judge";
    public const string FeatureEffectCfg = "feature_effect";
    public const string MotionCompatibleCfg = "motion_compatible";
    public const string BulletCfg = "frame_bullet";
    public const string ActionCfg = "frame_action";
    public const string PropsType = "prop_type";
    public const string ExpreCfg = "expression_skill";
    public const string InitiativeSkillLvlCfg = "initiative_skill_level";
    public const string InitiativeSkillCfg = "initiative_skill";
    public const string StateMotionMapCfg = "state_motion_map";
    public const string JumpPathCfg = "jump_path";
    public const string DoodadCfg = "doodad";
    public const string ModelCfg = "model";
    public const string MonsterCfg = "monster";
    public const string NpcCfg = "npc";
    public const string PlayerCfg = "player";
    public const string PlayerLvCfg = "level_attribute";
    public const string PlantCfg = "plant";
    public const string PetAttrCfg = "pet_base";
    public const string DeputyCfg = "deputy";
    public const string LootCfg = "loot_type";
    public const string GoodsCfg = "goods_type";
    public const string WorldCfg = "world";
    public const string LevelCfg = "level";
    public const string SceneCfg = "scene";
    public const string MonsterFixCfg = "monster_fix";
    public const string MagicCfg = "magical_list";

    public const string ConfigCfg = "config";
    public const string TestCfg = "test";
    [Given] public const string PlatformCfg = "platform";

    public const string DefMsgProto = "defmsg";
    public const string AoiMsgProto = "aoimsg";
    public const string PushMsgProto = "pushmsg";
    public const string CommonProto = "common";
    public const string PlayerProto = "player";
    public const string PushProto = "push";
    public const string SceneProto = "scene";

    public const string MainHint = "main";

    /// <summary>
    /// Sprite sheets. The file beside each one, with the extension ".sprites.json", lists its images.
    /// </summary>
    public const string portraitSheet = "UI/Skin/portraits.png";
    public const string iconSheet = "UI/Skin/icons.png";

    [Given] public const string reswindowPath = "Loading/reswindow.prefab";
    [Given] public const string loadingWindowPath = "Loading/loading.prefab";
    [Given] public const string loadingCanvasPath = "Loading/Canvas.prefab";
    [Given] public const string loadingDefaultPath = "Loading/loadingDefault.jpg";
    [Given] public const string msgPanelPath = "Loading/msgPanel.prefab";
    public const string imageEffectCameraPath = "Prefab/Effect/General/image_effect_camera.prefab";
    public const string heroPointLightPath = "Prefab/Role/Common/hero_point_light.prefab";
    public const string characterSetPath = "CharacterSet/characters.txt";
    [Given] public const string shaderVariantCollection = "Shader/shaderVariants.shadervariants";
    public const string imageEffectNoneShader = "Shader/Kestrun/ImageEffect/ScreenTexture.shader";
    public const string imageEffectGrayScaleShader = "Shader/Kestrun/ImageEffect/ScreenTextureGrayScale.shader";
    public const string imageEffectBCSShader = "Shader/Kestrun/ImageEffect/ScreenTextureBCS.shader";
    public const string imageEffectRadialBlurShader = "Shader/Kestrun/ImageEffect/ScreenTextureRadialBlur.shader";
    public const string imageEffectHDRShader = "Shader/Kestrun/ImageEffect/ScreenTextureHDR.shader";
    public const string postEffectBloomShader = "Shader/Kestrun/PostEffect/BloomEffect.shader";
    public const string postEffectCatlikeBloomShader = "Shader/Kestrun/PostEffect/CatlikeBloom.shader";
    public const string postEffectWaterWaveShader = "Shader/Kestrun/PostEffect/WaterWaveEffect.shader";
    public const string postEffectRadialBlurShader = "Shader/Kestrun/ImageEffect/RadialBlur.shader";

    /// <summary>Each configuration table with the name of its record class, in load order.</summary>
    public static readonly OrderedDictionary<string, string> configDefines = [];

    /// <summary>
    /// The tables that some configuration stores load before all other tables, with the names of their record classes.
    /// </summary>
    public static readonly OrderedDictionary<string, string> firstConfigDefines = [];

    /// <summary>
    /// Tables whose records are all decoded when the table loads. Only the keys matter, the values aren't used.
    /// </summary>
    public static readonly Dictionary<string, bool> loadAllList = [];

    /// <summary>
    /// The kinds of entities that a level can place in its scene, with the names of their record classes, in load
    /// order. Each level has a file in the folder "distribute" that lists these entities.
    /// </summary>
    public static readonly OrderedDictionary<string, string> distributeDefines = new()
    {
        ["monster"] = "MonsterDistributeConfig",
        ["npc"] = "NpcDistributeConfig",
        ["doodad"] = "DoodadDistributeConfig",
        ["plant"] = "PlantDistributeConfig",
    };

    public static readonly List<string> protoDefines = [];

    /// <summary>The names of the message files, without extension.</summary>
    public static readonly List<string> hintDefines = [];

    private static readonly (string Table, string Record)[] mTables =
    [
        (LoadingMsg, "LoadingMsgConfig"),
        (MaterialCfg, "MaterialConfig"),
        (SoundCfg, "SoundConfig"),
        (LoadingPicture, "LoadingPictureConfig"),
        (ResourceCfg, "ResourceConfig"),
        (AbListCfg, "CustomAbListConfig"),
        (PackInitCfg, "PackInitConfig"),
        (FuncAssetsCfg, "FuncAssetsConfig"),
        (BehitEffectCfg, "BehitEffectConfig"),
        (BuffCfg, "BuffConfig"),
        (BuffEffectCfg, "BuffEffectConfig"),
        (EffectCfg, "EffectConfig"),
        (FeatureCfg, "FeatureListConfig"),
        (FeatureJudgeCfg, "FeatureJudgeConfig"),
        (FeatureEffectCfg, "FeatureEffectConfig"),
        (MotionCompatibleCfg, "MotionCompatibleConfig"),
        (BulletCfg, "BulletConfig"),
        (ActionCfg, "ActionListConfig"),
        (PropsType, "PropsTypeConfig"),
        (ExpreCfg, "ExpreSkillConfig"),
        (InitiativeSkillLvlCfg, "InitiativeSkillLevelConfig"),
        (InitiativeSkillCfg, "InitiativeSkillConfig"),
        (StateMotionMapCfg, "StateMotionMapConfig"),
        (JumpPathCfg, "JumpPathConfig"),
        (DoodadCfg, "DoodadConfig"),
        (ModelCfg, "ModelConfig"),
        (MonsterCfg, "MonsterConfig"),
        (NpcCfg, "NpcConfig"),
        (PlayerCfg, "PlayerConfig"),
        (PlayerLvCfg, "PlayerLvConfig"),
        (PlantCfg, "PlantConfig"),
        (PetAttrCfg, "PetConfig"),
        (DeputyCfg, "DeputyConfig"),
        (LootCfg, "LootConfig"),
        (GoodsCfg, "DropConfig"),
        (WorldCfg, "WorldConfig"),
        (LevelCfg, "LevelConfig"),
        (SceneCfg, "SceneConfig"),
        (MonsterFixCfg, "MonsterFixListConfig"),
        (MagicCfg, "MagicalConfig"),
    ];

    private static readonly string[] mFirstTables = [LoadingMsg, ResourceCfg, AbListCfg, PackInitCfg, FuncAssetsCfg];

    private static readonly string[] mFullyDecodedTables = [ResourceCfg, AbListCfg, PackInitCfg, FuncAssetsCfg];

    /// <summary>
    /// Returns the name of a table's record class, or null if there is no such table. Can be called on any thread.
    /// </summary>
    public static string? FindRecordClass(string table) => Array.Find(mTables, entry => entry.Table == table).Record;

    /// <summary>
    /// Fills the lists of this class. Must be called before any configuration is read. Further calls do nothing. The
    /// method can be called on any thread.
    /// </summary>
    public static void Init()
    {
        lock (mTables)
        {
            if (hintDefines.Count == 0)
                FillLists();
        }
    }

    private static void FillLists()
    {
        foreach (var (table, record) in mTables)
            configDefines.Add(table, record);
        foreach (string table in mFirstTables)
            firstConfigDefines.Add(table, configDefines[table]);
        foreach (string table in mFullyDecodedTables)
            loadAllList.Add(table, true);
        protoDefines.AddRange(
            [DefMsgProto, AoiMsgProto, PushMsgProto, CommonProto, PlayerProto, PushProto, SceneProto]);
        hintDefines.Add(MainHint);
    }
}
