/*
 * Holds the source tree to its own rules: which folder may use which, namespaces that match
 * folders, and a documentation map whose paths exist. For the first rule Arrows reads the compiled
 * game with a metadata reader and collects pairs of type names, going through base types,
 * interfaces, signatures and the tokens in method bodies. TypeNames turns each token or signature
 * into names by NameOf, and Storey turns a name into a height. An arrow that points upwards must
 * be excused by seesUp for its start or by seenByAll for its end.
 */
using System.Reflection;
using System.Reflection.Emit;
using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
using System.Reflection.PortableExecutable;
using System.Text.RegularExpressions;
using Kestrava.Engine.Content;

namespace Kestrava.Game.Tests;

/// <summary>
/// The game's folders are layered in storeys, and none uses what stands above it. Code that needs something from above raises an event, or a small type
/// moves down; the few exceptions are listed here with their reason.
/// </summary>
public sealed class HouseTests
{
    /// <summary>
    /// The index of a row is its height, and folders in the same row may use each other. The empty
    /// name stands for types directly in Kestrava.Game.
    /// </summary>
    static readonly string[][] storeys =
    [
        ["Foundation"],
        ["Interface", "Saves", "Catalogues", "CarValues", "Economy", "Progression", "Settings", "Analytics", "Adverts", "Backend"],
        ["World", "Navigation", "Driving", "CarLooks", "Liveries", "Vehicles", "Characters", "Cameras", "Sounds"],
        ["Sessions", "Social", "Events", "Roadside", "Garage", "Workshop", "Hud", "Menus"],
        ["Scenes", ""],
        ["Spare"], // to use one of these, move it to the folder of its subject
    ];

    /// <summary>Types that may use the storeys above them, and why.</summary>
    static readonly Dictionary<string, string> seesUp = new()
    {
        ["Foundation.References"] = "names what there is once in the game, wherever it stands",
        ["Foundation.GameReferencesInstaller"] = "fills these names",
        ["Foundation.GlobalReferencesInstaller"] = "fills these names",
        ["Foundation.Startup.Bootstrap"] = "starts everything",
        ["Foundation.LiveConfig.AppPlatform"] = "the machine's services, each with its own reporter",
        ["Catalogues.GameContent"] = "reads every table there is",
        ["CarValues.CarValuesManager"] = "stands on the car and lays its values on it",
        ["CarValues.CarCalculationUtility"] = "foretells with the formulas by which the car drives",
        ["Vehicles.CarTemplate"] = "lists what belongs to a car",
        ["Characters.CharacterTemplate"] = "lists what belongs to a person",
        ["World.MapLayoutData"] = "lists what stands in the world",
        ["Adverts.AdvertScreen"] = "shows the posters that hang beside the roads",
        ["Driving.CarManager"] = "knocks over what stands in the way",
        ["Driving.Condition.FuelSystem"] = "has the dry car towed to a station",
    };

    /// <summary>Types that every storey may use.</summary>
    static readonly Dictionary<string, string> seenByAll = new()
    {
        ["Hud.CanvasElementsManager"] = "knows which panel is open",
        ["Hud.PopUps.NotificationPanel"] = "tells the player",
        ["Hud.HudEntity"] = "shows a line while driving",
        ["Menus.Loading.LoadingScreenSingleton"] = "covers what is not ready",
        ["Events.Frame.EventStateController"] = "knows whether an event is running",
        ["Events.Online.RaceSessionTracker"] = "knows who races against whom",
        ["Social.Chat.ChatService"] = "knows whom the player does not want to hear",
        ["Sessions.NetworkConnectionManager"] = "knows whether anybody in the room hears the player",
    };

    [Fact]
    public void No_folder_uses_code_from_a_higher_layer()
    {
        // From Foundation (0) to Hud (3) is an arrow upwards, from Garage to Menus (both 3) is
        // not. The array is kept because three checks below go through it.
        var up = Arrows(typeof(GameStart).Assembly.Location).Where(arrow => Storey(arrow.From) < Storey(arrow.To)).ToArray();
        var strays = up.Where(arrow => !seesUp.ContainsKey(arrow.From) && !seenByAll.ContainsKey(arrow.To));
        Assert.Empty(strays.Select(arrow => $"{arrow.From} -> {arrow.To}").Order());
        // Measured against all upward arrows and not just the strays, so an entry stays justified
        // even where the other list would excuse the same arrow.
        Assert.Empty(seesUp.Keys.Except(up.Select(arrow => arrow.From))); // reasons that are no longer needed
        Assert.Empty(seenByAll.Keys.Except(up.Select(arrow => arrow.To)));
    }

    [Fact]
    public void Namespaces_match_folders()
    {
        string game = Path.GetFullPath("../../src/Game", Storage.BakedFolder);
        // A file in Hud/Map gives "Hud.Map" and must declare Kestrava.Game.Hud.Map. For a file at
        // the top the relative path is ".", which Trim turns into the empty name, matching plain
        // Kestrava.Game. Files without such a namespace line, and build output in obj, are passed
        // over.
        var strays = from file in Directory.EnumerateFiles(game, "*.cs", SearchOption.AllDirectories)
            let folder = Path.GetRelativePath(game, Path.GetDirectoryName(file)!).Trim('.').Replace(Path.DirectorySeparatorChar, '.')
            let named = Regex.Match(File.ReadAllText(file), @"^namespace Kestrava\.Game\.?([\w.]*);", RegexOptions.Multiline)
            where !folder.StartsWith("obj") && named.Success && named.Groups[1].Value != folder
            select Path.GetFileName(file);
        Assert.Empty(strays);
    }

    [Fact]
    public void The_documentation_map_names_only_existing_paths()
    {
        string top = Path.GetFullPath("../..", Storage.BakedFolder);
        // Takes what stands in backquotes, has a slash and otherwise consists of word characters
        // and dots, so commands with spaces are not mistaken for paths.
        var named = Regex.Matches(File.ReadAllText(Path.Combine(top, "docs/map.md")), @"`([\w./]+/[\w.]*)`").Select(match => match.Groups[1].Value).ToArray();
        // If the pattern or the style of the map changed, few or no paths would be found and the
        // check below would pass without checking anything.
        Assert.True(named.Length > 30);
        // The map may name a path from any of these three folders.
        string[] folders = [top, Path.Combine(top, "src"), Path.Combine(top, "src/Game")];
        Assert.DoesNotContain(named, path => !folders.Any(folder => Path.Exists(Path.Combine(folder, path))));
    }

    /// <summary>
    /// "Hud.PopUps.NotificationPanel" gives "Hud", and a name without a dot gives the empty folder.
    /// </summary>
    static string Folder(string type) => type.Contains('.') ? type[..type.IndexOf('.')] : "";

    /// <summary>
    /// A folder missing from the table fails the test by name, so a new folder has to be given a
    /// storey before anything in it can be judged.
    /// </summary>
    static int Storey(string type)
    {
        int storey = Array.FindIndex(storeys, folders => folders.Contains(Folder(type)));
        Assert.True(storey >= 0, $"{Folder(type)} stands on no storey yet");
        return storey;
    }

    // ---- reading the compiled game

    /// <summary>Which type refers to which other one, in a signature or in its code. Nested types count as the one around them.</summary>
    static HashSet<(string From, string To)> Arrows(string file)
    {
        // The metadata and the method bodies can be read as long as this reader is open. The
        // result holds plain strings and so outlives it.
        using var image = new PEReader(File.OpenRead(file));
        var game = image.GetMetadataReader();
        var arrows = new HashSet<(string, string)>();
        foreach (var handle in game.TypeDefinitions)
        {
            if (NameOf(game, handle) is not { } from) continue;
            // Each name found is paired with the type being read, and the set drops repetitions.
            var names = new TypeNames(game, to => arrows.Add((from, to)));
            var type = game.GetTypeDefinition(handle);
            names.Read(type.BaseType);
            foreach (var part in type.GetInterfaceImplementations()) names.Read(game.GetInterfaceImplementation(part).Interface);
            foreach (var field in type.GetFields()) game.GetFieldDefinition(field).DecodeSignature(names, null);
            foreach (var member in type.GetMethods())
            {
                var method = game.GetMethodDefinition(member);
                method.DecodeSignature(names, null);
                // Abstract methods, for example, have no body and thus the address 0.
                if (method.RelativeVirtualAddress == 0) continue;
                var body = image.GetMethodBody(method.RelativeVirtualAddress);
                // A local variable's type need not appear in any token of the code, so the
                // signature of the locals is read as well.
                if (!body.LocalSignature.IsNil) game.GetStandaloneSignature(body.LocalSignature).DecodeLocalSignature(names, null);
                foreach (var token in TokensIn(body.GetILReader())) names.Read(token);
            }
        }
        return arrows;
    }

    /// <summary>The type's name below Kestrava.Game; null for what the compiler made and for other libraries.</summary>
    static string? NameOf(MetadataReader game, TypeDefinitionHandle handle)
    {
        // Metadata gives nested types no namespace of their own, so the outermost type is looked
        // up first. That also books lambdas and iterators under the class they were written in.
        var type = game.GetTypeDefinition(handle);
        while (!type.GetDeclaringType().IsNil) type = game.GetTypeDefinition(type.GetDeclaringType());
        const string root = "Kestrava.Game";
        string space = game.GetString(type.Namespace);
        // "Kestrava.Game.Hud" with "HudEntity" becomes ".Hud.HudEntity" and then "Hud.HudEntity".
        // The trimmed dot also serves types that stand directly in the root.
        return space.StartsWith(root) ? $"{space[root.Length..]}.{game.GetString(type.Name)}".TrimStart('.') : null;
    }

    /// <summary>
    /// Keyed by the signed 16-bit value: one-byte instructions are 0 to 255, and two-byte ones such
    /// as 0xFE01 are negative. TokensIn builds its keys the same way.
    /// </summary>
    static readonly Dictionary<short, OpCode> codes = typeof(OpCodes).GetFields(BindingFlags.Public | BindingFlags.Static)
        .Select(field => (OpCode)field.GetValue(null)!).ToDictionary(code => code.Value);

    static List<EntityHandle> TokensIn(BlobReader code)
    {
        var tokens = new List<EntityHandle>();
        while (code.RemainingBytes > 0)
        {
            short value = code.ReadByte();
            // 0xFE announces a two-byte instruction, so the bytes FE 01 are looked up as 0xFE01.
            if (value == 0xFE) value = (short)(0xFE00 | code.ReadByte());
            // Nothing separates instructions, so each operand must be skipped by its exact length.
            // One wrong length would make the rest of the body be read as nonsense.
            switch (codes[value].OperandType)
            {
                case OperandType.InlineField or OperandType.InlineMethod or OperandType.InlineTok or OperandType.InlineType:
                    tokens.Add(MetadataTokens.EntityHandle(code.ReadInt32()));
                    break;
                case OperandType.InlineSwitch:
                    // A switch holds a count and then as many four-byte targets: with 3 ways, 4
                    // bytes are read and 12 skipped.
                    int ways = code.ReadInt32();
                    code.Offset += 4 * ways;
                    break;
                case OperandType.InlineI8 or OperandType.InlineR: code.Offset += 8; break;
                case OperandType.InlineVar: code.Offset += 2; break;
                case OperandType.ShortInlineBrTarget or OperandType.ShortInlineI or OperandType.ShortInlineVar: code.Offset++; break;
                case OperandType.InlineNone: break;
                // What remains takes four bytes, such as a long branch, a 32-bit number or a
                // string token.
                default: code.Offset += 4; break;
            }
        }
        return tokens;
    }

    /// <summary>Reports every type of the game that a token or a signature names.</summary>
    sealed class TypeNames(MetadataReader game, Action<string> tell) : ISignatureTypeProvider<bool, object?>
    {
        /// <summary>
        /// Follows a token until it reaches a type of the game: a method or field leads to its
        /// declaring type, a member reference to its parent. References to types in other
        /// assemblies match no case and are dropped.
        /// </summary>
        public void Read(EntityHandle handle)
        {
            if (handle.IsNil) return;
            switch (handle.Kind)
            {
                case HandleKind.TypeDefinition: Tell((TypeDefinitionHandle)handle); break;
                case HandleKind.TypeSpecification: game.GetTypeSpecification((TypeSpecificationHandle)handle).DecodeSignature(this, null); break;
                case HandleKind.MethodDefinition: Tell(game.GetMethodDefinition((MethodDefinitionHandle)handle).GetDeclaringType()); break;
                case HandleKind.FieldDefinition: Tell(game.GetFieldDefinition((FieldDefinitionHandle)handle).GetDeclaringType()); break;
                case HandleKind.MemberReference: Read(game.GetMemberReference((MemberReferenceHandle)handle).Parent); break;
                case HandleKind.MethodSpecification:
                    // A call of a generic method names types twice, in its type arguments and in
                    // the method itself, so both are followed.
                    var call = game.GetMethodSpecification((MethodSpecificationHandle)handle);
                    call.DecodeSignature(this, null);
                    Read(call.Method);
                    break;
            }
        }

        /// <summary>
        /// The result means nothing. The decoder wants a value for each type, while the names go
        /// out through tell.
        /// </summary>
        bool Tell(TypeDefinitionHandle handle)
        {
            if (NameOf(game, handle) is { } name) tell(name);
            return true;
        }

        public bool GetTypeFromDefinition(MetadataReader reader, TypeDefinitionHandle handle, byte rawTypeKind) => Tell(handle);
        public bool GetTypeFromSpecification(MetadataReader reader, object? context, TypeSpecificationHandle handle, byte rawTypeKind) =>
            reader.GetTypeSpecification(handle).DecodeSignature(this, context);
        /// <summary>
        /// The decoder asks for the inner types before the type built from them. When an array,
        /// pointer or generic type is reported, its parts have been told already, so the plain
        /// answers here lose no type of the game.
        /// </summary>
        public bool GetTypeFromReference(MetadataReader reader, TypeReferenceHandle handle, byte rawTypeKind) => true;
        public bool GetPrimitiveType(PrimitiveTypeCode typeCode) => true;
        public bool GetGenericInstantiation(bool genericType, System.Collections.Immutable.ImmutableArray<bool> typeArguments) => true;
        public bool GetArrayType(bool elementType, ArrayShape shape) => true;
        public bool GetByReferenceType(bool elementType) => true;
        public bool GetFunctionPointerType(MethodSignature<bool> signature) => true;
        public bool GetGenericMethodParameter(object? genericContext, int index) => true;
        public bool GetGenericTypeParameter(object? genericContext, int index) => true;
        public bool GetModifiedType(bool modifier, bool unmodifiedType, bool isRequired) => true;
        public bool GetPinnedType(bool elementType) => true;
        public bool GetPointerType(bool elementType) => true;
        public bool GetSZArrayType(bool elementType) => true;
    }
}
