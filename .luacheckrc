-- The settings of luacheck, which finds mistakes in the scripts. Editors, the packer and "./test" use them.
std = "lua53+client"
-- Scripts may use global variables that another script sets. Luacheck must not warn that GetOnDataTable (lib/data.lua) is
-- unused, because the client calls it.
allow_defined = true
ignore = { "131/GetOnDataTable" }
-- The same limit as in ".editorconfig".
max_line_length = 140

stds.client = { read_globals = { IsNull = {} } }
-- Libraries check whether these functions of other Lua versions exist.
for name in ("bit32 getfenv jit loadstring setfenv unpack"):gmatch("%S+") do
    stds.client.read_globals[name] = { other_fields = true }
end

-- Adds classes by their full names, each with the members that scripts can use. A star allows all members. Classes with a
-- star have instances.
local function add(classes)
    local class
    for word in classes:gmatch("%S+") do
        local path = word:match("(.+):$")
        if path then
            class = { fields = stds.client.read_globals }
            for name in path:gmatch("[^.]+") do
                class.fields[name] = class.fields[name] or { fields = {} }
                class = class.fields[name]
            end
        elseif word == "*" then
            class.other_fields, class.read_only = true, false
        else
            class.fields[word] = { other_fields = true, read_only = false }
        end
    end
end

-- "ScriptNamesTests" creates this list from the client's code, if KESTRUN_ACCEPT_PAGES is 1.
add [[
DictIntStr: *
Engine.AnimationPlayer: *
Engine.App: DataPath DeviceId IsQuitting IsWebAddress Name OpenUrl PackagePath PersistentPath Platform Quit Reachability
    RunInBackground ServerPath Version
Engine.AudioClip: *
Engine.AudioListener: *
Engine.AudioSource: *
Engine.Behaviour: *
Engine.Button: *
Engine.Camera: *
Engine.Canvas: *
Engine.CanvasGroup: *
Engine.CanvasScaler: *
Engine.Color32: *
Engine.Color: *
Engine.ColumnLayout: *
Engine.Component: *
Engine.EngineObject: *
Engine.EventSystem: *
Engine.FillMethod: Horizontal Radial360 Vertical
Engine.Font: *
Engine.FontStyle: Bold Italic Normal
Engine.Graphic: *
Engine.Graphics: Ambient Blit Clear DetailLevel DrawCalls DrawLines Fineness Fog FogColor FogDensity FogEnd FogGlow
    FogGlowTurn FogMode FogStart HasGlobalKeyword InvertCulling LightMaps LimitSceneSize Samples SetGlobal
    SetGlobalKeyword SetTarget Sky
Engine.GridLayout: *
Engine.Gui: Button Column Covers Font Group IsWriting Label Row TextField Toggle Toolbar
Engine.Image: *
Engine.ImageKind: Filled Simple Sliced Tiled
Engine.Input: GetKey GetKeyDown GetKeySign GetMouseButton GetMouseButtonDown GetMouseButtonUp GetPressed GetTouch
    HasFocus IsTurning MousePosition MultiTouch PressedCount Scroll TouchCount Typed
Engine.InputField: *
Engine.InputKind: Decimal Integer Password Standard
Engine.Key: A B Backspace C D D0 D1 D2 D3 D4 D5 D6 D7 D8 D9 Delete Down E End Enter Equal Escape F F1 F10 F11 F12 F2 F3
    F4 F5 F6 F7 F8 F9 G H Home I J K L Left LeftAlt LeftControl LeftShift M Minus N None O P PageDown PageUp Q R Right
    RightAlt RightControl RightShift S Space T Tab U Up V W X Y Z
Engine.Layers: Define IndexOf Mask
Engine.LayoutElement: *
Engine.Light: *
Engine.Mask: *
Engine.Material: *
Engine.MeshRenderer: *
Engine.NavMesh: *
Engine.NavPath: *
Engine.Physics: CapsuleSweepAll Raycast RaycastAll Reach
Engine.PointerEvent: *
Engine.Prefs: DamagedFilePath FilePath GetFloat GetInt GetText Has HasFailed IsFileInUse Remove RemoveAll Save Set
    TryRead
Engine.Quaternion: *
Engine.RawImage: *
Engine.Ray: *
Engine.RayHit: *
Engine.Rect: *
Engine.RectTransform: *
Engine.RenderTexture: *
Engine.RowLayout: *
Engine.SceneObject: *
Engine.Screen: CallPlayer Capture Density EnlargeByDisplayScale FullScreen Height IsMaximised IsMinimised KeepAwake
    Place ReadPixels Resize Resized VerticalSync Width
Engine.ScrollView: *
Engine.Selectable: *
Engine.Slider: *
Engine.SliderDirection: BottomToTop LeftToRight RightToLeft TopToBottom
Engine.Sprite: *
Engine.Template: *
Engine.Text: *
Engine.TextAlign: LowerCenter LowerLeft LowerRight MiddleCenter MiddleLeft MiddleRight UpperCenter UpperLeft UpperRight
Engine.TextAsset: *
Engine.Texture: *
Engine.Time: Delta ExactNow FixedDelta Frame RealDelta RealNow Scale TargetRate
Engine.Toggle: *
Engine.Touch: *
Engine.TouchPhase: Began Canceled Ended Moved Stationary
Engine.Transform: *
Engine.Vector2: *
Engine.Vector3: *
Engine.Vector4: *
Kestrun.ConfigHelper: GetConfig GetConfigs GetConfigsDict GetMap GetMapTable GetParamConfig GetProfSex ParseConfig
    ParseStream jsonSerializer
Kestrun.ConnectParams: *
Kestrun.DataBehaviour: *
Kestrun.Effect.BloomEffect: *
Kestrun.Effect.CatlikeBloomEffect: *
Kestrun.Effect.PostEffect: *
Kestrun.Effect.RapidBlurEffect: *
Kestrun.Effect.ScreenEffect: *
Kestrun.Effect.ScreenEffectType: BCS Bloom BrightGrayRadialBlur BrokenGlass GaussianBlur GrayScale HDR None RadialBlur
    WaterWave
Kestrun.Game.EffectMgr: *
Kestrun.Game.PerformManager: *
Kestrun.Game.PlayerBrief: *
Kestrun.GlobalConstant: DOWNLOAD_TRY_COUNT ENTITY_LAYER_VALUE ENTITY_OUTTER_DIS FRAME_PERIOD INIT_PLAYER IS_CHECK_FIGHT
    IS_CLEAN_LUACACHE IS_DEBUG_FIGHT IS_DEBUG_MODE IS_NETWORK IS_SHOW_LOG LANG_ID LOAD_CFG_TICK MANAGERS_GAMEOBJECT_NAME
    MAX_CALC_FRAME MAX_PLAYER NEWBIE_SCENE_ID NEW_DOWNLOAD RESOURCES_MANIFEST_EXT RESOURCES_PACKAGE_COUNT
    RESOURCES_PACKAGE_ESSENTIAL RESOURCES_PACKAGE_EXT RESOURCES_PACKAGE_OTHER RESOURCES_UPDATED_PACKAGE_EXT
    SCENE_LEVEL_CREATE SCENE_LOADING SCENE_LOGIN SCENE_ROLE SCREEN_RATIO SINGLE_SCENE_ID START_CASE START_EVENT_CODE
    WARMUP_FONT_SIZE
Kestrun.KxEngineEvent: *
Kestrun.KxLuaCore: SendData SendProto onChangeAfter onChangeBefore onClear onDaily onData onEvent onGame onInit onLogin
    onLogout onLoop onPause onProto onPush onQuit onStart onUninit
Kestrun.KxLuaHelper: ClearDirectory CreateKVData DeleteDirectory DeleteFile Disconnect DoSchemeChangeScene
    DoSchemeEnterGame DoSchemeLoginGame GetBatteryLevel GetCodeVersion GetConfigText GetConnectParam GetDelayTime
    GetLoginBgTexture GetLogoTexture GetMD5 GetResVersion GetSubLogoTexture GetTimeTick GetTimeTickInUs HttpGet HttpPost
    IsDebugMode IsDllMode IsLuaProfileEnabled IsNewLoot IsResourceLoaded IsSettingOn IsVideoOpen LoadAllConfigTextAssets
    LoadAllTextAssets LoadGoInstance LoadResource LoadSubResource LoadSubResourceByPaths LoadSubResources LogError
    LogInfo LogWarn MakeSureDirExists ReStart ReadText ReadTxtFile Reconnect Relogin RemoveLuaCache RunCase
    SetConnectParam SetLoadFromStreamingAssetsFirst StopCase UnloadConfigTextAsset WriteText
Kestrun.KxLuaPlatform: GetAppParam GetChannelKey GetDeviceId GetDeviceInfo GetOpenId GetPlatformId GetSDKLoginData
    GetServerKey IsHairScreen IsShowGameExitWindow Login Logout Pay ShowCenter SubmitGameData SubmitLuaData
    SwitchAccount
Kestrun.KxLuaResource: DeleteABsExceptEssential DownLoadAbList DownloadMissingFiles GetAbListDownloadedInfo
    GetDownloadedInfo GetMissingABsDownloadSize GetMissingFilesCount IsDownloading StopDownload
Kestrun.KxLuaView: *
Kestrun.KxLuaVoice: ChangeMode PlayVoice StartRecord StopRecord StopVoice
Kestrun.KxLuaWrapper: AddEffectFacePoint AddEffectToEntity AddEffectToScene AddGestSkill AddSpriteMeshSprite
    AudioPlayAndStop AudioPlayAndStopAsync CanReach CheckIsOpenMultipleMount CopyTargetEntity CreateEntity
    CreateEntityHudMesh CreateLootEntity CreateNewOutlookEntity CreatePlayerEntityByHero CreateRoleOutlookEntity
    CreateSinglePet DestroyEntityHudMeshes DestroyHudMesh EnableModelRTBloom EnableReflectionTex FaceToPoint
    FindEntityByLabel FindFreePosition FindVisiblePoint GetEntitiesAt GetGyroVector GetHudMeshSize GetOutlookEntityObj
    GetPlayerBrief GetPlayerBriefsCount GetPlayerId GetPlayerLevel GetRoleModelsById GetRoleModelsByProfession
    GetRoleRotation GetSceneRenderTexture GetServerTime GetThumbData HeroRide IsInSight IsNameReadable JoystickControl
    KeepInSight LerpCameraRot OnSetEntityCampId OnSetEntityName OnSetFollowerId OnUpdateCollectState PauseSM PlayAudio
    PlayDanceMotion PlayMotion PlaySceneMaskEffect QuaternionMultiply RemoveEffectToEntity RemoveEffectToScene
    RemoveEntity RemoveSceneEffect RoleBuff RoleCanReach RoleFeature RoleFightState RoleHideState RoleJump RoleMotion
    RoleMove RolePosition RoleRevive RoleRotation RoleSkill RoleSlide RoleSpeed RoleStop RoleStopSkill RoleUpdateMode
    ScreenEffectFadeIn SetActiveEntityHudMeshes SetAllSceneEffectHide SetBgSourceVolume SetChunkLoadParams
    SetCustomScreenEffect SetEntityMaterialEffect SetGOLayer SetHeroLocked SetHudMeshAnchorOffset SetHudMeshAnchorPos
    SetHudMeshPixelOffset SetPhaseMode SetScreenEffect SetServerLevel SetSourceVolume SetSpriteFillAmount SetSpriteImage
    SetSpriteMeshProperties SetSpritePixelOffset SetStoryMode SetTextMeshProperties ShowHudMesh StopSceneMaskEffect
    TouchLock TouchScene Transmit TryGetPosition TurnOffBgm UpdateCamera UpdateEntityProp UpdateSetting
Kestrun.LangManager: *
Kestrun.SceneHelper: CalcAroundList CanShowEffect CanShowPet CanShowPlayerEffect CreateEntity CreateEntityCoreData
    GetAudioOpenState GetEntityData GetHeroData GetHeroLvl GetHeroName GetObjectById GetServerLevel IsBanInScene
    IsComplete IsEntityVisible IsHero IsHeroAbout IsHeroPet IsHeroTeamMember IsLowState IsOldAysnMode
    IsPreventWorldBossSceneAttack IsSingleYH
Kestrun.UI.KxLinkText: *
Kestrun.UI.KxSpriteGraphic: *
Kestrun.UI.ShaderOutline: *
Kestrun.UI.SpriteAsset: *
Kestrun.UIEventTrigger: *
ListInt: *
ListKeyValue: *
ListLong: *
String: *
]]
