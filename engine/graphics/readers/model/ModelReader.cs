using SharpGLTF.Schema2;
using SharpGLTF.Validation;
using StbImageSharp;
using FileMaterial = SharpGLTF.Schema2.Material;

namespace Engine;

/// <summary>
/// Reads .glb files. Creates a template with the nodes of the file, and separate assets for its meshes, materials,
/// clips and textures. If the file has clips, the root of the template has an <see cref="AnimationPlayer"/> for them.
/// </summary>
internal sealed class ModelReader : AssetReader
{
    public override object? Prepare(string path, byte[] bytes)
    {
        try
        {
            using var stream = new MemoryStream(bytes);
            // Validation would take as long as reading does. Values that matter are checked where they are used.
            return new ModelFile(ModelRoot.ReadGLB(stream, new ReadSettings { Validation = ValidationMode.Skip }));
        }
        catch (Exception)
        {
            // The parser's own message is about its internals, which doesn't help the user.
            throw new AssetException(path, "", "this isn't a .glb file, or it is damaged");
        }
    }

    public override void Read(AssetSource source)
    {
        var file = (ModelFile)source.Prepared!;
        Texture?[] textures = [.. file.Images.Select(CreateTexture)];
        bool isScenery = !file.Root.LogicalSkins.Any();
        // The last material, null, is for parts without one.
        FileMaterial?[] fileMaterials = [.. file.Root.LogicalMaterials, null];
        Material?[] existing = [.. fileMaterials.Select(FindMaterialFile)];
        Material[] materials =
            [.. fileMaterials.Select((material, i) => existing[i] ?? CreateMaterial(material, textures, isScenery))];

        source.Add(Template.Build(source.Name, () => file.BuildTree(source.Name, materials)));
        foreach (Mesh mesh in file.Meshes)
            source.Add(mesh);
        foreach (Material material in materials.Except(existing.OfType<Material>()))
            source.Add(material);
        foreach (AnimationClip clip in file.Clips)
            source.Add(clip);
        foreach (Texture? texture in textures)
            if (texture is not null)
                source.Add(texture);

        // If a material's name is the path of a .mat file, that file is used instead.
        Material? FindMaterialFile(FileMaterial? fileMaterial)
        {
            string name = fileMaterial?.Name ?? "";
            bool isPath = name.EndsWith(".mat", StringComparison.OrdinalIgnoreCase);
            return isPath ? source.Find(name, typeof(Material)) as Material : null;
        }

        Texture? CreateTexture(ImageResult? image, int index)
        {
            if (image is not null)
                return Texture.FromImage(image, mipmaps: true);
            source.Report($"image {index}", "must be a .png or .jpg image");
            return null;
        }
    }

    /// <param name="source">The material in the file; null for parts without a material.</param>
    /// <param name="isScenery">
    /// True for scenery. Other models get a bright rim, so that they stand out from the scenery.
    /// </param>
    private static Material CreateMaterial(FileMaterial? source, Texture?[] textures, bool isScenery)
    {
        string shader = source switch
        {
            { Unlit: true } => "Engine/Unlit",
            { Alpha: AlphaMode.BLEND } => "Engine/Transparent",
            _ => "Engine/Lit",
        };
        var material = new Material(Shader.Find(shader)) { Name = source?.Name ?? "" };
        // Characters get a bright rim, so that they stand out from the scenery.
        material.SetKeyword("RIM", !isScenery);
        if (source is null)
            return material;
        if (source.DoubleSided)
            material.Set("_Cull", (float)CullMode.Off);
        if (source.Alpha == AlphaMode.MASK)
        {
            material.SetKeyword("CUTOUT", true);
            material.Set("_Cutoff", source.AlphaCutoff);
        }
        if (source.FindChannel("BaseColor") is not { } color)
            return material;
        material.Color = ModelMesh.ToSrgb(color.Color);
        if (color.Texture?.PrimaryImage is { } image)
            material.MainTexture = textures[image.LogicalIndex];
        return material;
    }
}
