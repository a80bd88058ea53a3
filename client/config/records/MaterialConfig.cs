/*
 * A material's ID, name and path, none with a column rule.
 */
namespace Kestrun.Config;

public sealed class MaterialConfig : KxConfig
{
    public int id;
    public string? name;
    public string? path;
}
