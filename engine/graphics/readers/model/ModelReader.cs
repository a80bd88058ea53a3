using SharpGLTF.Schema2;
using SharpGLTF.Validation;
using StbImageSharp;
using FileMaterial = SharpGLTF.Schema2.Material;

namespace Engine;

/// <summary>
/// Reads .glb files: a template with the file's nodes, and its meshes, materials, clips and pictures beside it. Where
/// the file has clips, the template's root has a player that holds them.
/// </summary>
internal sealed class ModelReader : AssetReader
{
    public override object? Prepare(string path, byte[] bytes)
    {
        try
        {
            using var stream = new MemoryStream(bytes);
            // Looking for mistakes takes as long again as reading does; what matters is checked where it is used.
            return new ModelFile(ModelRoot.ReadGLB(stream, new ReadSettings { Validation = ValidationMode.Skip }));
        }
        catch (Exception)
        {
            // What the parser says is about its own workings.
            throw new AssetException(path, "", "the file is no .glb, or it is damaged");
        }
    }

    public override void Read(AssetSource source)
    {
        var file = (ModelFile)source.Prepared!;
        Texture?[] pictures = [.. file.Pictures.Select(MakePicture)];
        bool stands = !file.Root.LogicalSkins.Any();
        FileMaterial?[] described = [.. file.Root.LogicalMaterials, null];
        Material?[] known = [.. described.Select(FindMaterial)];
        Material[] materials =
            [.. described.Select((material, i) => known[i] ?? MakeMaterial(material, pictures, stands))];

        source.Add(Template.Build(source.Name, () => file.BuildTree(source.Name, materials)));
        foreach (Mesh mesh in file.Meshes)
            source.Add(mesh);
        foreach (Material material in materials.Except(known.OfType<Material>()))
            source.Add(material);
        foreach (AnimationClip clip in file.Clips)
            source.Add(clip);
        foreach (Texture? picture in pictures)
            if (picture is not null)
                source.Add(picture);

        // One that is called like a file is what that file says.
        Material? FindMaterial(FileMaterial? described) =>
            described is { Name: { } name } && name.EndsWith(".mat", StringComparison.OrdinalIgnoreCase)
                ? source.Find(name, typeof(Material)) as Material
                : null;

        Texture? MakePicture(ImageResult? image, int index)
        {
            if (image is null)
                source.Report($"picture {index}", "only .png and .jpg can be read");
            return image is null ? null : Texture.FromImage(image, mipmaps: true);
        }
    }

    /// <param name="source">Null for what has no material.</param>
    /// <param name="stands">Scenery; all else stands out from it by a line of light along its outline.</param>
    private static Material MakeMaterial(FileMaterial? source, Texture?[] pictures, bool stands)
    {
        string shader = source switch
        {
            { Unlit: true } => "Engine/Unlit",
            { Alpha: AlphaMode.BLEND } => "Engine/Transparent",
            _ => "Engine/Lit",
        };
        var material = new Material(Shader.Find(shader)) { Name = source?.Name ?? "" };
        material.SetKeyword("RIM", !stands);
        if (source is null)
            return material;
        if (source.DoubleSided)
            material.Set("_Cull", 0f);
        if (source.Alpha == AlphaMode.MASK)
        {
            material.SetKeyword("CUTOUT", true);
            material.Set("_Cutoff", source.AlphaCutoff);
        }
        if (source.FindChannel("BaseColor") is not { } color)
            return material;
        material.Color = ModelMesh.ToDisplay(color.Color);
        if (color.Texture?.PrimaryImage is { } image)
            material.MainTexture = pictures[image.LogicalIndex];
        return material;
    }
}
