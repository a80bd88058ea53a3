namespace Engine;

/// <summary>How things are drawn: passes in GLSL with render states, properties, tags and keywords.</summary>
public sealed class Shader : EngineObject
{
    internal const string COPY = "Engine/Blit";

    private static readonly Dictionary<string, Shader> mLoaded = [];
    private static int mLastSortId;

    /// <summary>By pass and keywords; null for one that doesn't compile.</summary>
    private readonly Dictionary<(int Pass, uint Variant), ShaderProgram?> mPrograms = [];
    private readonly HashSet<int> mDeclared = [];
    /// <summary>The keyword that is on by itself where a material has no main texture; 0 for a shader without it.</summary>
    private readonly uint mPlain;
    private readonly uint mFacets, mFine, mSunless;

    private Shader(ShaderSource source)
    {
        Source = source;
        Name = source.Name;
        foreach (ShaderProperty property in source.Properties)
        {
            mDeclared.Add(property.Id);
            bool isTexture = property.Kind == PropertyKind.Texture;
            if (isTexture)
                Defaults.Set(PropertyIds.Placement(property.Name), new Vector4(1, 1, 0, 0));
            else
                Defaults.Set(property.Id, property.Value);
        }
        (mPlain, mFacets, mFine, mSunless) = (BitOf("PLAIN"), BitOf("FACETS"), BitOf("FINE"), BitOf("SUNLESS"));
        mLoaded[Name] = this;

        uint BitOf(string keyword) => source.Keywords.IndexOf(keyword) is >= 0 and var at ? 1u << at : 0;
    }

    public int Queue => Source.Queue;
    public int PassCount => Source.Passes.Count;
    /// <summary>Above <see cref="Graphics.DetailLevel"/>, what the shader falls back to is drawn instead.</summary>
    public int Detail => Source.Detail;

    /// <summary>What shows, in magenta, that a shader is missing or doesn't compile.</summary>
    internal static Shader Broken => Find("Engine/Broken")!;
    /// <summary>Shows a picture as it is; in place of an image effect's own one that doesn't compile.</summary>
    internal static Shader Copy => Find(COPY)!;

    /// <summary>What its file says.</summary>
    internal ShaderSource Source { get; }
    internal PropertySheet Defaults { get; } = new();
    internal List<string> Keywords => Source.Keywords;
    /// <summary>Brings things that are drawn alike together.</summary>
    internal int SortId { get; } = ++mLastSortId;

    /// <summary>By its own name ("Kestrun/Role/KxCharacter"), out of those that are loaded.</summary>
    public static Shader? Find(string name)
    {
        if (mLoaded.Count == 0)
            LoadOwn();
        return mLoaded.GetValueOrDefault(name);
    }

    internal static IEnumerable<string> Names => mLoaded.Keys;

    public static int PropertyId(string name) => PropertyIds.Of(name);

    /// <summary>A tag's value, of this shader or the next one it falls back to that has it.</summary>
    public string? Tag(string name)
    {
        if (Source.Tags.TryGetValue(name, out string? value))
            return value;
        Shader? fallback = Fallback;
        return fallback == null ? null : fallback.Tag(name);
    }

    public bool HasProperty(string name) => HasProperty(PropertyIds.Of(name));
    internal bool HasProperty(int id) => mDeclared.Contains(id);

    /// <summary>Compiles every keyword variant that materials in memory use, ahead of their first drawing.</summary>
    public static void WarmUp()
    {
        if (!Gpu.IsReady)
            return;
        uint[] choices = Features.OfScene();
        foreach (Material material in Material.InMemory())
        {
            Shader? shader = material.Shader == null ? null : material.Shader.ForDetail(Graphics.DetailLevel);
            if (shader is null)
                continue;
            uint variant = shader.VariantFor(material);
            for (int pass = 0; pass < shader.PassCount; pass++)
            {
                foreach (uint choice in choices)
                {
                    uint lit = variant | choice;
                    // The same material can be on a thing and on a body.
                    foreach (uint features in (ReadOnlySpan<uint>)[lit, lit | Features.SKINNED])
                    {
                        shader.Program(pass, features);
                        if (shader.CornersFor(features, shader.Pass(pass).StateFor(material).Cull) is not 0 and var corners)
                            shader.Program(pass, features | corners);
                    }
                    if (shader.KnowsDark && (choice & Features.SHADOWS) == 0)
                        for (Lighting dark = Lighting.Sunless; dark <= Lighting.Dark; dark++)
                            shader.Program(pass, shader.Darken(variant, dark) | choice);
                    if (Graphics.LightMaps.Length > 0)
                        shader.Program(pass, lit | Features.LIGHT_MAP);
                }
            }
        }
    }

    /// <summary>A shader from the text of its file.</summary>
    /// <param name="find">Gives others that it names; without it, those that are loaded.</param>
    /// <exception cref="AssetException">Names the line that can't be understood.</exception>
    internal static Shader Parse(string file, string text, Func<string, Shader?>? find = null)
    {
        if (mLoaded.Count == 0)
            LoadOwn();
        return new Shader(ShaderParser.Parse(file, text, find ?? Find));
    }

    /// <summary>What is drawn of it at today's level of detail; null for nothing.</summary>
    internal Shader? ForDetail(int level)
    {
        Shader? shader = this;
        // The count ends a ring of shaders that fall back to one another.
        for (int i = 0; i < 8 && shader != null && shader.Detail > level; i++)
            shader = shader.Fallback;
        return shader == null || shader.Detail > level ? null : shader;
    }

    /// <summary>The end of a message about a value that it doesn't declare.</summary>
    internal string Meant(string property) => Advice.Meant(property, Source.Properties.Select(own => own.Name));

    /// <summary>The keywords that are on for a material, "PLAIN" among them.</summary>
    /// <param name="mainTexture">Takes the place of the material's own.</param>
    internal uint VariantFor(Material material, Texture? mainTexture = null)
    {
        uint variant = material.VariantOf(this);
        if (mPlain == 0)
            return variant;
        Texture? texture = mainTexture == null ? material.MainTexture : mainTexture;
        return texture == null || ReferenceEquals(texture, Texture.White) ? variant | mPlain : variant;
    }

    /// <summary>
    /// The keyword that lets a processor which draws find light at the corners of triangles, where it has much less to do with it:
    /// FACETS for meshes whose triangles each look one way, so that it is the same all over one, and FINE for bodies with triangles
    /// of few pixels. 0 where pixels have to find it.
    /// </summary>
    internal uint CornersFor(uint features, CullMode cull)
    {
        const uint AT_PIXELS = Features.LIGHT_MAP | Features.NEAR_LIGHTS;
        if (!Gpu.IsSoftware || cull != CullMode.Back || (features & AT_PIXELS) != 0)
            return 0;
        return (features & Features.SKINNED) == 0 ? mFacets : mFine;
    }

    /// <summary>Whether its pixels have less to do where the sun never gets.</summary>
    internal bool KnowsDark => mSunless != 0;

    /// <summary>The same keywords where less light gets: SUNLESS comes to them, and those go that count only elsewhere.</summary>
    internal uint Darken(uint variant, Lighting lighting) => lighting switch
    {
        Lighting.Sunless => variant | mSunless,
        Lighting.Dark => (variant | mSunless) & ~KeywordReach.MaskIn(Keywords),
        _ => variant,
    };

    internal PassSource Pass(int index) => Source.Passes[index];

    /// <summary>The compiled variant; only with a window. Null when it doesn't compile, as the log says.</summary>
    /// <param name="variant">A bit for each keyword, and <see cref="Features"/>.</param>
    internal ShaderProgram? Program(int pass, uint variant)
    {
        bool isKnown = mPrograms.TryGetValue((pass, variant), out ShaderProgram? program);
        if (isKnown && program is null or { IsLost: false })
            return program;
        return mPrograms[(pass, variant)] = ShaderProgram.Compile(Source, pass, variant);
    }

    internal override void Released()
    {
        foreach (ShaderProgram? program in mPrograms.Values)
            program?.Free();
        mPrograms.Clear();
        if (mLoaded.TryGetValue(Name, out Shader? loaded) && ReferenceEquals(loaded, this))
            mLoaded.Remove(Name);
    }

    private Shader? Fallback => Source.Fallback == "" ? null : Find(Source.Fallback);

    private static void LoadOwn()
    {
        foreach ((string file, string text) in EmbeddedShaders.All())
            _ = new Shader(ShaderParser.Parse(file, text, Find));
    }

    internal static void Reset() => mLoaded.Clear();
}
