using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Prepares shaders and font characters before they are needed, and loads the textures of the first screens.
/// </content>
public sealed partial class ResMgr
{
    private const string FONT_PATH = "Fonts/WRYH.ttf";

    private bool mShaderWarmedUp;
    private bool mFontTextureWarmedUp;

    public Texture? logoTexture { get; private set; }
    public Texture? subLogoTexture { get; private set; }
    public Texture? loginBgTexture { get; private set; }

    /// <summary>Compiles the shaders of the loaded materials. Only the first call does anything.</summary>
    public void WarmUpShaders()
    {
        if (!mShaderWarmedUp)
            Shader.WarmUp();
        mShaderWarmedUp = true;
    }

    /// <summary>
    /// Draws the game's characters into the font's texture, once the bundles of the font and of the character list are
    /// open.
    /// </summary>
    public void WarmUpFontTexture()
    {
        if (mFontTextureWarmedUp)
            return;
        Bundle? fonts = GetABOfAsset(FONT_PATH);
        bool isCharacterListReady = IsAbLoaded(GetABCacheKeyByAssetPath(ResourceDefine.characterSetPath));
        if (fonts == null || !isCharacterListReady)
            return;
        var font = fonts.Read(GetAssetFullPathInsideAssetBundle(FONT_PATH), typeof(Font)) as Font;
        var characters = LoadResource<TextAsset>(
            ResourceDefine.characterSetPath, bNeedCache: false, notifyData: 0, isSync: true);
        if (font == null || characters == null)
            return;
        font.DrawGlyphs(characters.Text, GlobalConstant.WARMUP_FONT_SIZE);
        mFontTextureWarmedUp = true;
        Assets.Release(characters);
    }

    /// <summary>
    /// A routine that loads the textures of the first screens. A texture whose file doesn't exist stays null.
    /// </summary>
    public IEnumerator LoadExtraTextures()
    {
        if (logoTexture == null)
            yield return ReadTexture("logo.png", texture => logoTexture = texture);
        if (subLogoTexture == null)
            yield return ReadTexture("subLogo.png", texture => subLogoTexture = texture);
        if (loginBgTexture == null)
            yield return ReadTexture("loginBg.jpg", texture => loginBgTexture = texture);
    }

    public void DestroyExtraTextures()
    {
        Destroy(logoTexture);
        Destroy(subLogoTexture);
        Destroy(loginBgTexture);
        logoTexture = null;
        subLogoTexture = null;
        loginBgTexture = null;
    }

    private static IEnumerator ReadTexture(string fileName, Action<Texture?> setTexture)
    {
        string path = CommonHelper.PathCombine(CommonHelper.GetAppABPath(considerPlatform: false), fileName);
        using WebRequest read = WebRequest.Get(CommonHelper.GetLocalFileWWWURL(path)).Send();
        yield return read;
        if (read.Error is null)
            setTexture(Texture.Decode(read.Bytes));
    }
}
