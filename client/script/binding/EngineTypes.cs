using System.Numerics;
using Engine;
using Kestrun.Effect;
using Kestrun.Game;
using Lua;

namespace Kestrun;

/// <summary>
/// Registers the engine's types that scripts need for their windows, under names such as "Engine.Button". Also
/// registers some types of the client.
/// </summary>
internal static class EngineTypes
{
    private static readonly Type[] mTypes =
    [
        typeof(EngineObject), typeof(SceneObject), typeof(Component), typeof(Behaviour), typeof(Transform), typeof(Template),
        typeof(RectTransform), typeof(Canvas), typeof(CanvasScaler), typeof(CanvasGroup), typeof(Mask),
        typeof(Graphic), typeof(Text), typeof(Image), typeof(RawImage),
        typeof(Selectable), typeof(Button), typeof(Toggle), typeof(Slider), typeof(InputField), typeof(ScrollView),
        typeof(RowLayout), typeof(ColumnLayout), typeof(GridLayout), typeof(LayoutElement),
        typeof(EventSystem), typeof(PointerEvent), typeof(Camera), typeof(Light), typeof(AnimationPlayer),
        typeof(MeshRenderer), typeof(Material), typeof(Graphics),
        typeof(AudioSource), typeof(AudioClip), typeof(AudioListener),
        typeof(Physics), typeof(Ray), typeof(RayHit), typeof(Layers), typeof(NavMesh), typeof(NavPath),
        typeof(Vector2), typeof(Vector3), typeof(Vector4), typeof(Quaternion), typeof(Rect), typeof(Color), typeof(Color32),
        typeof(Sprite), typeof(Texture), typeof(RenderTexture), typeof(Font), typeof(TextAsset),
        typeof(App), typeof(Prefs), typeof(Time), typeof(Screen), typeof(Input), typeof(Touch), typeof(Gui),
        typeof(TextAlign), typeof(FontStyle), typeof(ImageKind), typeof(FillMethod), typeof(InputKind),
        typeof(SliderDirection), typeof(Key), typeof(TouchPhase),
    ];

    public static void Register(LuaMachine machine)
    {
        ExportClientType(typeof(ConnectParams));
        foreach (Type type in mTypes)
            machine.Export(type, "Engine." + type.Name);
        // With these three types, scripts can add effects to the whole image and slow down time.
        ExportClientType(typeof(EffectMgr));
        ExportClientType(typeof(ScreenEffect));
        ExportClientType(typeof(ScreenEffectType));
        // The component DataBehaviour contains the ID of an entity, for example one that a ray has hit.
        ExportClientType(typeof(DataBehaviour));
        // PerformManager has the current graphics settings, which can be lower than those that the player has chosen.
        ExportClientType(typeof(PerformManager));
        // GlobalConstant has the player's language, and LangManager has the texts of message codes in this language.
        ExportClientType(typeof(GlobalConstant));
        ExportClientType(typeof(LangManager));
        // SceneHelper has the data of all entities. If there is no server, scripts decide what a hero wears.
        ExportClientType(typeof(SceneHelper));
        // ConfigHelper has the tables and parameters.
        ExportClientType(typeof(ConfigHelper));

        void ExportClientType(Type type) => machine.Export(type, type.FullName!);
    }
}
