using System.Globalization;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>The looks. The last one counts, whatever was there before.</content>
public sealed partial class KxMaterial
{
    /// <summary>Grows when the owner goes, so that nothing reaches whoever takes his place.</summary>
    private int mLife;
    /// <summary>That of all surfaces, until another one takes its place.</summary>
    private Look? mLook;
    /// <summary>The owner is dead, and fades until nothing is left to see.</summary>
    private bool mIsVanishing;

    private readonly record struct Look(Shader Shader, string Value, Action<Material>? Write, bool IsDefault);

    public static class EffectType
    {
        public const int DeathFade = 0; // seconds
        public const int BehitColor = 1; // colour, seconds
        public const int Fade = 2; // true for half
        public const int Default = 3;
        public const int Xray = 4; // colour, power, intensity, transparent, becomes the default
        public const int TransparentXray = 5;
        public const int UIPlayer = 6; // three numbers: how high a light stands, power, intensity
        public const int Texture = 7;
        public const int KxPlayer = 8;
        /// <summary>
        /// What is mirrored, its colour and speed; for each of two lights colour, power and speed.
        /// </summary>
        public const int KxPlayerUltimate = 9;
        public const int KxCharacter = 10;
        public const int KxCharacterTransparent = 11;
        public const int KxCharacterCubemap = 12;
        public const int KxCharacterCubemapXray = 13; // colour, power, intensity, becomes the default
    }

    public void SetMaterialEffect(int effectType, params object?[] args)
    {
        FindSurfaces();
        switch (effectType)
        {
            case EffectType.DeathFade: FadeAway(Number(args[0])); break;
            case EffectType.BehitColor: Flash((Color)args[0]!, Number(args[1])); break;
            case EffectType.Fade: BecomeTransparent((bool)args[0]! ? 0.5f : 1); break;
            case EffectType.Default: Reset(); break;
            case EffectType.Xray:
                ShowHidden((bool)args[3]! ? ShaderType.TransparentXray : ShaderType.Xray, args, (bool)args[4]!);
                break;
            case EffectType.UIPlayer: StandOnShow(Number(args[0]), Number(args[1]), Number(args[2])); break;
            case EffectType.Texture: Show(ShaderType.Texture); break;
            case EffectType.KxPlayer: Show(ShaderType.KxPlayer); break;
            case EffectType.KxPlayerUltimate: ShowPower(args); break;
            case EffectType.KxCharacter: Show(ShaderType.KxCharacter); break;
            case EffectType.KxCharacterTransparent: Show(ShaderType.KxCharacterTransparent); break;
            case EffectType.KxCharacterCubemap: Show(ShaderType.KxCharacterCubemap); break;
            case EffectType.KxCharacterCubemapXray:
                ShowHidden(ShaderType.KxCharacterCubemapXray, args, (bool)args[3]!);
                break;
        }
        ClearShaderTypeFilters();
    }

    /// <summary>Scripts have other kinds of numbers.</summary>
    private static float Number(object? value) => Convert.ToSingle(value, CultureInfo.InvariantCulture);

    public void ShowThroughWalls(bool isHero)
    {
        var color = new Color(0.05f, 0.82f, 0.93f, 0.5f);
        if (isHero)
        {
            SetShaderTypeFilters(ShaderType.KxCharacter, ShaderType.KxPlayer);
            SetMaterialEffect(EffectType.Xray, color, 2f, 10f, false, true);
            SetShaderTypeFilters(ShaderType.KxCharacterTransparent);
            SetMaterialEffect(EffectType.Xray, color, 2f, 10f, true, true);
            SetShaderTypeFilters(ShaderType.KxCharacterCubemap);
            SetMaterialEffect(EffectType.KxCharacterCubemapXray, color, 2f, 10f, true);
            return;
        }
        SetShaderTypeFilters(ShaderType.Xray);
        SetMaterialEffect(EffectType.KxPlayer);
        SetShaderTypeFilters(ShaderType.TransparentXray);
        SetMaterialEffect(EffectType.KxCharacterTransparent);
    }

    /// <param name="write">Sets what the type's shader wants to know.</param>
    /// <param name="value">What has this one already shows the look with the shader that it has.</param>
    /// <returns>The materials that show it.</returns>
    private List<Material> Show(ShaderType type, Action<Material>? write = null, bool isDefault = false, string value = "")
    {
        // Nobody misses a shader that nothing would have.
        Shader? shader = mSurfaces.Exists(surface => surface.Has(mFilters)) ? ShaderTypes.Load(type) : null;
        if (shader == null)
            return [];
        Look look = new(shader, value, write, isDefault);
        if (mFilters.Count == 0 && !isDefault)
            mLook = look;
        return Show(look, mSurfaces);
    }

    private List<Material> Show(in Look look, List<Surface> surfaces)
    {
        List<Material> shown = [];
        foreach (Surface surface in surfaces)
            surface.Show(mFilters, look.Shader, look.Value, look.Write, look.IsDefault, shown);
        return shown;
    }

    private void Reset()
    {
        mLook = null;
        mIsVanishing = false;
        foreach (Surface surface in mSurfaces)
            surface.Reset();
    }

    private List<Material> BecomeTransparent(float alpha) =>
        Show(ShaderType.TextureForceTransparent, look => look.Set(TRANSPARENCY, alpha), value: TRANSPARENCY);

    /// <summary>What is hidden behind the scenery shows through it.</summary>
    private void ShowHidden(ShaderType type, object?[] args, bool isDefault)
    {
        (Color color, float power, float intensity) = ((Color)args[0]!, Number(args[1]), Number(args[2]));
        Show(type, look =>
        {
            look.Set("_XrayCol", color);
            look.Set("_XrayPower", power);
            look.Set("_XrayIntensity", intensity);
        }, isDefault);
    }

    private void StandOnShow(float height, float power, float intensity) => Show(ShaderType.UIPlayer, look =>
    {
        look.SetKeyword("ON_SHOW", true);
        look.Set("_StraightSpec", 1);
        look.Set("_StraightSpecDir", height);
        look.Set("_StraightSpecPower", power);
        look.Set("_StraightSpecIntensity", intensity);
        look.Set("_RimPower", 4);
        look.Set(RIM, 1.6f);
        look.Set("_RimDir", 0.5f);
    });

    private void ShowPower(object?[] args)
    {
        (var mirrored, Color tint, float speed) = ((Texture?)args[0], (Color)args[1]!, Number(args[2]));
        (Color color1, float power1, float speed1) = ((Color)args[3]!, Number(args[4]), Number(args[5]));
        (Color color2, float power2, float speed2) = ((Color)args[6]!, Number(args[7]), Number(args[8]));
        Show(ShaderType.KxPlayerUltimate, look =>
        {
            look.Set("_FlowCubeTex", mirrored);
            look.Set("_FlowCubeCol", tint);
            look.Set("_FlowCubeSpeed", speed);
            look.Set("_FlowSpecCol1", color1);
            look.Set("_FlowSpecPower1", power1);
            look.Set("_FlowSpecSpeed1", speed1);
            look.Set("_FlowSpecCol2", color2);
            look.Set("_FlowSpecPower2", power2);
            look.Set("_FlowSpecSpeed2", speed2);
        });
    }

    /// <summary>Somebody was struck: he flashes up, and is soon himself again, unless he looks otherwise by then.</summary>
    private void Flash(Color color, float seconds)
    {
        if (mIsVanishing)
            return;
        KeyValueConfig? config = ConfigHelper.GetParamConfig();
        float power = config?.GetFloat("behitRimPower") ?? 0;
        float intensity = config?.GetFloat("behitRimIntensity") ?? 0;
        float fading = Math.Clamp(config?.GetFloat("behitFadeTimeFactor") ?? 0, 0, 1) * seconds;
        List<Material> looks = Show(ShaderType.Rim, look =>
        {
            look.Set("_RimColor", color);
            look.Set("_RimPower", power);
            look.Set(RIM, intensity);
        }, value: RIM);
        mLook = null;
        LetGo(looks, RIM, seconds - fading, fading, EaseType.Linear, () =>
        {
            foreach (Surface surface in mSurfaces)
                surface.End(looks);
        });
    }

    /// <summary>The dead vanish. Their owner hears of the end, whether or not there was anything to see.</summary>
    private void FadeAway(float seconds)
    {
        List<Material> looks = BecomeTransparent(1);
        (mLook, mIsVanishing) = (null, true);
        LetGo(looks, TRANSPARENCY, 0, seconds, EaseType.OutCubic, () => SendEvent(ComEvent.FADED_EVENT, 0));
    }

    /// <summary>After a pause, lets a value of these looks go down to nothing. Then something happens.</summary>
    private void LetGo(List<Material> looks, string property, float pause, float seconds, EaseType ease, Action then)
    {
        var all = (ParallelTween)EffectHelper.CreateTween(TweenType.Parallel)!;
        all.AppendInterval(seconds);
        foreach (Material look in looks)
        {
            var tween = (MaterialTween)EffectHelper.CreateTween(TweenType.Material)!;
            tween.SetParam(look, property, look.GetFloat(property), 0, seconds, ease);
            all.Append(tween);
        }
        var steps = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        if (pause > 0)
            steps.AppendInterval(pause);
        steps.Append(all);
        int life = mLife;
        steps.AppendCallback(_ =>
        {
            if (life == mLife)
                then();
        });
        EffectHelper.ExecuteTween(steps);
    }
}
