namespace Engine;

/// <summary>
/// Describes how objects are drawn: passes in GLSL with render states, and the properties, tags and keywords of
/// materials.
/// </summary>
public sealed class Shader : EngineObject
{
    internal const string COPY_NAME = "Engine/Blit";
    /// <summary>
    /// The number of fallbacks that are tried, which prevents an endless loop if shaders fall back to each other.
    /// </summary>
    private const int MAX_FALLBACKS = 8;

    private static readonly Dictionary<string, Shader> mLoaded = [];
    private static int mLastSortId;

    /// <summary>The compiled programs by pass and variant; null for a program that doesn't compile.</summary>
    private readonly Dictionary<(int Pass, uint Variant), ShaderProgram?> mPrograms = [];
    private readonly HashSet<int> mDeclaredIds = [];
    /// <summary>
    /// The bits of the keywords that the engine enables by itself; 0 if the shader doesn't have the keyword. "PLAIN" is
    /// for materials without a main texture. <see cref="GetVertexLightBit"/> explains "FACETS" and "FINE", and <see
    /// cref="GetVariantForLighting"/> explains "SUNLESS".
    /// </summary>
    private readonly uint mPlainBit, mFacetsBit, mFineBit, mSunlessBit;

    private Shader(ShaderSource source)
    {
        Source = source;
        Name = source.Name;
        foreach (ShaderProperty property in source.Properties)
        {
            mDeclaredIds.Add(property.Id);
            bool isTexture = property.Kind == PropertyKind.Texture;
            if (isTexture)
                Defaults.Set(PropertyIds.GetPlacementId(property.Name), new Vector4(1, 1, 0, 0));
            else
                Defaults.Set(property.Id, property.Value);
        }
        mPlainBit = GetKeywordBit("PLAIN");
        mFacetsBit = GetKeywordBit("FACETS");
        mFineBit = GetKeywordBit("FINE");
        mSunlessBit = GetKeywordBit("SUNLESS");
        mLoaded[Name] = this;

        uint GetKeywordBit(string keyword)
        {
            int index = source.Keywords.IndexOf(keyword);
            return index < 0 ? 0 : 1u << index;
        }
    }

    public int Queue => Source.Queue;
    public int PassCount => Source.Passes.Count;
    /// <summary>
    /// The level of detail. If it is above <see cref="Graphics.DetailLevel"/>, the shader's fallback is used instead.
    /// </summary>
    public int Detail => Source.Detail;

    /// <summary>The shader that draws objects in magenta if their own shader is missing or doesn't compile.</summary>
    internal static Shader ErrorShader => Find("Engine/Broken")!;
    /// <summary>
    /// The shader that draws a texture unchanged. It replaces the shader of an image effect that doesn't compile.
    /// </summary>
    internal static Shader CopyShader => Find(COPY_NAME)!;

    /// <summary>The parsed content of the shader file.</summary>
    internal ShaderSource Source { get; }
    internal PropertySheet Defaults { get; } = new();
    internal List<string> Keywords => Source.Keywords;
    /// <summary>A number for sorting, so that objects with the same shader are drawn one after another.</summary>
    internal int SortId { get; } = ++mLastSortId;

    /// <summary>
    /// Finds a loaded shader by its name, such as "Kestrun/Role/KxCharacter". Returns null if there is none.
    /// </summary>
    public static Shader? Find(string name)
    {
        if (mLoaded.Count == 0)
            LoadEmbedded();
        return mLoaded.GetValueOrDefault(name);
    }

    internal static IEnumerable<string> LoadedNames => mLoaded.Keys;

    public static int GetPropertyId(string name) => PropertyIds.GetId(name);

    /// <summary>
    /// Returns the value of a tag, from this shader or else from the first fallback that has it; null if none has.
    /// </summary>
    public string? GetTag(string name)
    {
        if (Source.Tags.TryGetValue(name, out string? value))
            return value;
        Shader? fallback = Fallback;
        return fallback == null ? null : fallback.GetTag(name);
    }

    public bool HasProperty(string name) => HasProperty(PropertyIds.GetId(name));
    internal bool HasProperty(int id) => mDeclaredIds.Contains(id);

    /// <summary>Compiles all variants that the materials in memory need, before anything is drawn with them.</summary>
    public static void WarmUp()
    {
        if (!Gpu.IsReady)
            return;
        uint[] combinations = ShaderFeatures.GetPossibleCombinations();
        foreach (Material material in Material.GetAllInMemory())
        {
            Shader? shader = material.Shader == null ? null : material.Shader.FindForDetail(Graphics.DetailLevel);
            if (shader is null)
                continue;
            uint keywords = shader.GetKeywordBits(material);
            for (int pass = 0; pass < shader.PassCount; pass++)
                foreach (uint sceneFeatures in combinations)
                    shader.CompileVariants(pass, material, keywords, sceneFeatures);
        }
    }

    /// <summary>Compiles all variants of a pass with which objects of a material may be drawn.</summary>
    /// <param name="keywords">The bits of the keywords that are enabled for the material.</param>
    /// <param name="sceneFeatures">One of the combinations from <see cref="ShaderFeatures.GetPossibleCombinations"/>.</param>
    private void CompileVariants(int pass, Material material, uint keywords, uint sceneFeatures)
    {
        // Each variant is a set of bits, one for each enabled keyword and feature. GetProgram compiles it if it is new.
        uint rigid = keywords | sceneFeatures;
        // The same material can be used on rigid and on skinned meshes.
        foreach (uint variant in (ReadOnlySpan<uint>)[rigid, rigid | ShaderFeatures.SKINNED])
        {
            GetProgram(pass, variant);
            // Software rendering draws some meshes with a faster variant: it computes light for each vertex instead of each
            // pixel.
            CullMode cull = GetPass(pass).GetState(material).Cull;
            uint vertexLightBit = GetVertexLightBit(variant, cull);
            if (vertexLightBit != 0)
                GetProgram(pass, variant | vertexLightBit);
        }

        // Parts that the sun never reaches get no shadows, so they are never drawn with a combination that has shadows.
        bool hasShadows = (sceneFeatures & ShaderFeatures.SHADOWS) != 0;
        if (HasSunlessVariant && !hasShadows)
        {
            GetProgram(pass, GetVariantForLighting(keywords, Lighting.Sunless) | sceneFeatures);
            GetProgram(pass, GetVariantForLighting(keywords, Lighting.Dark) | sceneFeatures);
        }

        if (Graphics.LightMaps.Length > 0)
            GetProgram(pass, rigid | ShaderFeatures.LIGHT_MAP);
    }

    /// <summary>Creates a shader from the text of its file.</summary>
    /// <param name="find">Finds other shaders that the file refers to. By default this searches the loaded shaders.</param>
    /// <exception cref="AssetException">The text has an error. The message contains its line.</exception>
    internal static Shader Parse(string file, string text, Func<string, Shader?>? find = null)
    {
        if (mLoaded.Count == 0)
            LoadEmbedded();
        return new Shader(ShaderParser.Parse(file, text, find ?? Find));
    }

    /// <summary>
    /// Returns this shader, or the first fallback that is allowed at a level of detail; null if nothing is to be drawn.
    /// </summary>
    internal Shader? FindForDetail(int level)
    {
        Shader? shader = this;
        for (int i = 0; i < MAX_FALLBACKS && shader != null && shader.Detail > level; i++)
            shader = shader.Fallback;
        return shader == null || shader.Detail > level ? null : shader;
    }

    /// <summary>
    /// Returns the end of an error message about an unknown property, which suggests the most similar name.
    /// </summary>
    internal string SuggestProperty(string property) => Advice.SuggestClosest(property, Source.Properties.Select(own => own.Name));

    /// <summary>Returns the bits of the keywords that are enabled for a material, including "PLAIN".</summary>
    /// <param name="mainTexture">Replaces the material's own main texture; null keeps it.</param>
    internal uint GetKeywordBits(Material material, Texture? mainTexture = null)
    {
        uint variant = material.GetKeywordBits(this);
        if (mPlainBit == 0)
            return variant;
        Texture? texture = mainTexture == null ? material.MainTexture : mainTexture;
        bool isPlain = texture == null || ReferenceEquals(texture, Texture.White);
        return isPlain ? variant | mPlainBit : variant;
    }

    /// <summary>
    /// Returns the bit of the keyword with which software rendering computes light for each vertex instead of each
    /// pixel, which is much faster. This is "FACETS" for meshes with flat shading, where the light is the same on a
    /// whole triangle, and "FINE" for skinned meshes whose triangles cover only a few pixels. Returns 0 if light must
    /// be computed for each pixel.
    /// </summary>
    internal uint GetVertexLightBit(uint features, CullMode cull)
    {
        // Shaders can only compute these lights for each pixel.
        const uint PIXEL_LIGHTS = ShaderFeatures.LIGHT_MAP | ShaderFeatures.NEAR_LIGHTS;
        if (!Gpu.IsSoftware || cull != CullMode.Back || (features & PIXEL_LIGHTS) != 0)
            return 0;
        bool isSkinned = (features & ShaderFeatures.SKINNED) != 0;
        return isSkinned ? mFineBit : mFacetsBit;
    }

    /// <summary>True if the shader has a faster variant for places that the sun never reaches.</summary>
    internal bool HasSunlessVariant => mSunlessBit != 0;

    /// <summary>
    /// Adds the keyword "SUNLESS" to a variant if the sun never reaches the place that is drawn. If no keyword of
    /// <see cref="KeywordAreas"/> applies there either, also removes these keywords.
    /// </summary>
    internal uint GetVariantForLighting(uint variant, Lighting lighting) => lighting switch
    {
        Lighting.Sunless => variant | mSunlessBit,
        // A dark part also lies outside the boxes to which some keywords are limited, such as the light of a lamp. So it
        // doesn't need these keywords.
        Lighting.Dark => (variant | mSunlessBit) & ~KeywordAreas.GetMask(Keywords),
        _ => variant,
    };

    internal PassSource GetPass(int index) => Source.Passes[index];

    /// <summary>
    /// Returns the compiled program for a pass. Returns null and logs the error if it doesn't compile. Requires a
    /// window.
    /// </summary>
    /// <param name="variant">The bits of the enabled keywords and of <see cref="ShaderFeatures"/>.</param>
    internal ShaderProgram? GetProgram(int pass, uint variant)
    {
        // Null stands for a program that didn't compile before. It isn't compiled again.
        bool isKnown = mPrograms.TryGetValue((pass, variant), out ShaderProgram? program);
        if (isKnown && program is null or { IsLost: false })
            return program;
        program = ShaderProgram.Compile(Source, pass, variant);
        mPrograms[(pass, variant)] = program;
        return program;
    }

    internal override void OnReleased()
    {
        foreach (ShaderProgram? program in mPrograms.Values)
            program?.Free();
        mPrograms.Clear();
        if (mLoaded.TryGetValue(Name, out Shader? loaded) && ReferenceEquals(loaded, this))
            mLoaded.Remove(Name);
    }

    private Shader? Fallback => Source.Fallback == "" ? null : Find(Source.Fallback);

    private static void LoadEmbedded()
    {
        foreach ((string file, string text) in EmbeddedShaders.ReadAll())
            _ = new Shader(ShaderParser.Parse(file, text, Find));
    }

    internal static void Reset() => mLoaded.Clear();
}
