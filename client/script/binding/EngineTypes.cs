using System.Numerics;
using Engine;
using Kestrun.Effect;
using Kestrun.Game;
using Lua;

namespace Kestrun;

/// <summary>What windows are made of: the engine's types, under "Engine", and where the client keeps the language.</summary>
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
        machine.Export(typeof(ConnectParams), typeof(ConnectParams).FullName!);
        foreach (Type type in mTypes)
            machine.Export(type, "Engine." + type.Name);
        // What changes the whole picture, and slows time.
        machine.Export(typeof(EffectMgr), typeof(EffectMgr).FullName!);
        machine.Export(typeof(ScreenEffect), typeof(ScreenEffect).FullName!);
        machine.Export(typeof(ScreenEffectType), typeof(ScreenEffectType).FullName!);
        // Whom a ray has met.
        machine.Export(typeof(DataBehaviour), typeof(DataBehaviour).FullName!);
        // What is shown at the moment, which may be less than the player has chosen.
        machine.Export(typeof(PerformManager), typeof(PerformManager).FullName!);
        // The player's language, and the texts of message codes in it.
        machine.Export(typeof(GlobalConstant), typeof(GlobalConstant).FullName!);
        machine.Export(typeof(LangManager), typeof(LangManager).FullName!);
        // Everybody's data: what a hero wears is the scripts' business where no server says it.
        machine.Export(typeof(SceneHelper), typeof(SceneHelper).FullName!);
        // Tables and parameters.
        machine.Export(typeof(ConfigHelper), typeof(ConfigHelper).FullName!);
    }
}
