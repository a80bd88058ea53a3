using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers;

/// <summary>The base of this project's rules. Generated code needn't keep them.</summary>
public abstract class Rule : DiagnosticAnalyzer
{
    public sealed override void Initialize(AnalysisContext context)
    {
        context.EnableConcurrentExecution();
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        Register(context);
    }

    protected abstract void Register(AnalysisContext context);

    /// <param name="message">Says what to do instead.</param>
    protected static DiagnosticDescriptor Describe(string id, string title, string message, params string[] tags) =>
        new(id, title, message, "Kestrun", DiagnosticSeverity.Warning, isEnabledByDefault: true, customTags: tags);
}
