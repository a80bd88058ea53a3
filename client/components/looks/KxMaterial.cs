namespace Kestrun.Com;

/// <summary>Changes the look of a model's surfaces, and brings back what it was.</summary>
public sealed class KxMaterial() : KxComponent(COM_MATERIAL), IMaterial
{
    /// <summary>What is below an object with this tag has a material component of its own.</summary>
    public const string tagName = "KxMaterial";

    /// <summary>Only renderers of objects with this tag change their look.</summary>
    public const string RENDER_TAG = "RenderObjectMesh";

    public static class EffectType
    {
        public const int DeathFade = 0;
        public const int BehitColor = 1;
        public const int Fade = 2;
        public const int Default = 3;
        public const int Xray = 4;
        public const int TransparentXray = 5;
        public const int UIPlayer = 6;
        public const int Texture = 7;
        public const int KxPlayer = 8;
        public const int KxPlayerUltimate = 9;
        public const int KxCharacter = 10;
        public const int KxCharacterTransparent = 11;
        public const int KxCharacterCubemap = 12;
        public const int KxCharacterCubemapXray = 13;
    }

    public void SetMaterialEffect(int effectType, params object?[] args) => throw new NotImplementedException();

    /// <summary>The next effect changes only materials of these types.</summary>
    public void SetShaderTypeFilters(params object?[] types) => throw new NotImplementedException();
    public void ClearShaderTypeFilters() => throw new NotImplementedException();
}
