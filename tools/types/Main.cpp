// Reads the headers of one module with clang and writes the tables that engine/types/Type.h answers from.
//
//   types --module game/economy --root DIR --out DIR/economy --parts N --uses a,b HEADER… -- COMPILER ARGUMENTS…
//
// All headers are read together, as one file, with the marks switched on. A class's table goes to the part that its
// header's path hashes to, so that a new header leaves the other parts alone; a part is written only if its text has
// changed. Text is pasted from names that clang prints, so the tables are checked by the compiler like any source.

#include <clang/AST/ASTConsumer.h>
#include <clang/AST/ASTContext.h>
#include <clang/AST/Attr.h>
#include <clang/AST/DeclCXX.h>
#include <clang/AST/DeclTemplate.h>
#include <clang/AST/RecordLayout.h>
#include <clang/Basic/FileManager.h>
#include <clang/Frontend/CompilerInstance.h>
#include <clang/Frontend/FrontendActions.h>
#include <clang/Lex/Lexer.h>
#include <clang/Sema/Sema.h>
#include <clang/Tooling/Tooling.h>
#include <llvm/Support/VirtualFileSystem.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

using namespace clang;

namespace {

// The settings of one run. Writer and Action keep references to this object, so it has to outlive
// the tool invocation; main holds it on its stack. The headers are paths relative to root, the
// form that HeaderOf compares with and that the tables use in their includes.
struct Options {
    std::string module, root, out;
    // Must be at least 1, which main sees to, because PartOf takes a hash modulo the number of
    // parts.
    int parts = 1;
    std::vector<std::string> uses, headers, compiler;
};

// Turns a module's path into a piece of a C++ symbol: game/economy becomes game_economy. The
// module's own index and the index of a module that uses it both form the name here, so that they
// meet at module_game_economy when linked. The cast is needed because isalnum is undefined for a
// negative char.
std::string Identifier(std::string text) {
    for (char& c : text)
        if (!isalnum(static_cast<unsigned char>(c))) c = '_';
    return text;
}

// Makes a C++ string literal. Quotes and backslashes get a backslash, nothing else does, so the
// text must be a single line; the remarks of several lines are joined with spaces before they
// arrive here.
std::string Quoted(llvm::StringRef text) {
    std::string quoted = "\"";
    for (char c : text) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + "\"";
}

// An unchanged file keeps its time stamp, so a build that goes by time leaves it alone. If the
// file can't be opened, the stream is in a failed state and the text is written, even an empty
// one.
void WriteIfChanged(const std::string& path, const std::string& text) {
    std::ifstream old(path);
    std::stringstream before;
    before << old.rdbuf();
    if (old && before.str() == text) return;
    std::ofstream(path) << text;
}

// The text of one part while it grows.
struct Part {
    // Sorted and without duplicates, so the includes come out the same whatever the order in which
    // declarations were met.
    std::set<std::string> headers;
    // Holds the arrays that the other four strings refer to by name, so WritePart has to put it
    // before them.
    std::string definitions, facts, functions, shapes, aliases;
    // The types that this part already has operations for. It is kept for each part, so two parts
    // can both list a type such as int.
    std::set<std::string> shaped;
    // One counter for all kinds of lists, so that a name like marks7 occurs once in the part. It
    // goes up as soon as a name is made; a gap in the numbers does no harm.
    int count = 0;
};

// Clang calls Initialize first, HandleTopLevelDecl while it parses and HandleTranslationUnit at
// the end. Only then does Visit turn the collected declarations into text in the parts, and files
// are written after that if no error was reported. A refused header therefore leaves the earlier
// tables as they were.
class Writer : public ASTConsumer {
public:
    Writer(const Options& options, CompilerInstance& compiler)
        : options(options), compiler(compiler), parts(options.parts) {}

    void Initialize(ASTContext& ast) override {
        context = &ast;
        policy = std::make_unique<PrintingPolicy>(ast.getLangOpts());
        // Names are pasted into files where no using or alias from around the declaration helps,
        // so they have to be spelt out from the outermost namespace. Canonical types also give one
        // spelling for each type, which the set of shaped names depends on.
        policy->FullyQualifiedName = true;
        policy->SuppressTagKeyword = true;
        policy->PrintCanonicalTypes = true;
        policy->Bool = true;
    }

    bool HandleTopLevelDecl(DeclGroupRef group) override {
        // Declarations are only collected, because a class that one of them names may be completed
        // further down. Returning true lets the parser go on.
        for (Decl* declaration : group) found.push_back(declaration);
        return true;
    }

    void HandleTranslationUnit(ASTContext& ast) override {
        // After a parse error the tree can have holes, and tables made from it would lack members
        // without a word.
        if (ast.getDiagnostics().hasErrorOccurred()) return;
        for (Decl* declaration : found) Visit(declaration);
        // Refuse reports through the same diagnostics, so what Visit objected to stops the writing
        // here. Asking after the loop instead of within it shows all refusals in one run.
        if (ast.getDiagnostics().hasErrorOccurred()) return;
        // Parts without any declaration are written too, because the index names each number from
        // 0 to parts - 1.
        for (int i = 0; i < options.parts; ++i) WritePart(i);
        WriteIndex();
    }

private:
    // Where a declaration stands, from the root; empty if not in one of the module's headers.
    std::string HeaderOf(const Decl* declaration) {
        const auto& sources = context->getSourceManager();
        // The expansion location is where a macro is used, not where it is defined, so a class
        // declared through a macro belongs to the header that uses the macro.
        std::string file = sources.getFilename(sources.getExpansionLoc(declaration->getLocation())).str();
        // The slash keeps root /work/src from matching /work/src2/A.h. The comparison is of plain
        // text, so root has to be spelt like the include path by which clang finds the headers.
        // With root /work, /work/game/Shop.h becomes game/Shop.h.
        if (!file.starts_with(options.root + "/")) return "";
        file = file.substr(options.root.size() + 1);
        // Headers of other modules are read along with ours and can lie below the same root; being
        // absent from the list, they get no tables here.
        return std::ranges::find(options.headers, file) == options.headers.end() ? "" : file;
    }

    // Sends each declaration to the method that writes it and walks into namespaces and linkage
    // blocks. It doesn't walk into classes: WriteClass calls back here for the declarations inside
    // one.
    void Visit(Decl* declaration) {
        if (auto* space = dyn_cast<NamespaceDecl>(declaration)) {
            // Clang prints such names with "(anonymous namespace)" in them, which can't be pasted
            // as source.
            if (space->isAnonymousNamespace()) return;
            for (Decl* inner : space->decls()) Visit(inner);
            return;
        }
        if (auto* linkage = dyn_cast<LinkageSpecDecl>(declaration)) {
            for (Decl* inner : linkage->decls()) Visit(inner);
            return;
        }
        if (declaration->isInvalidDecl()) return;
        if (auto* record = dyn_cast<CXXRecordDecl>(declaration)) {
            // Templates, and classes within them, have no layout until their arguments are known,
            // and their instances are handled by WriteInstance. Asking for a definition also
            // leaves out the class's own name, which clang repeats as a declaration inside the
            // class; without that, WriteClass and Visit would call each other for ever.
            if (record->isThisDeclarationADefinition() && !record->isDependentContext() && !record->isLambda() &&
                record->getIdentifier() && !isa<ClassTemplateSpecializationDecl>(record)) {
                std::string header = HeaderOf(record);
                if (!header.empty()) WriteClass(record, header);
            }
        } else if (auto* enumeration = dyn_cast<EnumDecl>(declaration)) {
            if (enumeration->isThisDeclarationADefinition() && enumeration->getIdentifier()) {
                std::string header = HeaderOf(enumeration);
                if (!header.empty()) WriteEnumeration(enumeration, header);
            }
        } else if (auto* alias = dyn_cast<TypeAliasDecl>(declaration)) {
            // Only an alias for an ordinary class is kept: using Purse = Wallet in namespace game
            // gives the pair "game::Purse" and &TypeOf<game::Wallet>. Aliases for numbers,
            // enumerations and template instances are passed over.
            auto* record = alias->getUnderlyingType()->getAsCXXRecordDecl();
            if (!record || isa<ClassTemplateSpecializationDecl>(record)) return;
            std::string header = HeaderOf(alias);
            if (header.empty()) return;
            PartOf(header).aliases += "    {" + Quoted(alias->getQualifiedNameAsString()) + ", " +
                                      Identity(alias->getUnderlyingType()) + "},\n";
        } else if (auto* function = dyn_cast<FunctionDecl>(declaration)) {
            // Methods are left to WriteClass, which knows the class that they are called on. A
            // free function has no owner, hence the nullptr below.
            if (!isa<CXXMethodDecl>(function) && IsMarked(function)) {
                std::string header = HeaderOf(function);
                if (header.empty()) return;
                Part& part = PartOf(header);
                part.functions += "    " + FunctionEntry(function, nullptr, part) + ",\n";
            }
        }
    }

    // Reports an error at the declaration and returns, so the caller goes on and its text is
    // simply not written. The message is passed as an argument of "%0", so that a percent sign in
    // it isn't taken for a placeholder.
    void Refuse(const Decl* declaration, const std::string& why) {
        auto& diagnostics = context->getDiagnostics();
        diagnostics.Report(declaration->getLocation(), diagnostics.getCustomDiagID(DiagnosticsEngine::Error, "%0"))
            << why;
    }

    // Numbers that decide an order must be each class's own.
    void CheckNumber(const CXXRecordDecl* record) {
        for (auto* mark : record->specific_attrs<AnnotateAttr>()) {
            const std::string text = mark->getAnnotation().str();
            if (!text.starts_with("BoardComponent(")) continue;
            // The key is the mark's text up to the first comma: BoardComponent(30, Left) gives
            // "BoardComponent(30". The map lives as long as the Writer, so clashes are found
            // across all headers of the module.
            auto [place, isNew] = numbers.emplace(text.substr(0, text.find(',')), record);
            // The word BoardComponent has 14 letters, so substr(14) starts at the bracket and the
            // message repeats the arguments as written.
            if (!isNew)
                Refuse(record, "the number in BOARDCOMPONENT" + text.substr(14) + " belongs to " +
                                   place->second->getQualifiedNameAsString() + " already");
        }
    }

    // Of two members with one key, only one would be written and read.
    void CheckKeys(const CXXRecordDecl* record) {
        std::vector<const CXXRecordDecl*> classes;
        std::set<const CXXRecordDecl*> isVirtual;
        CollectBases(record, classes, isVirtual, false);
        // The class itself goes last, so that inherited members have taken their keys before its
        // own are looked at.
        classes.push_back(record);
        std::map<std::string, const NamedDecl*> members;
        for (auto* one : classes)
            for (auto* declaration : one->decls())
                for (auto* mark : declaration->specific_attrs<AnnotateAttr>()) {
                    // Key("gold", 2) splits into Key and "gold", 2), and the part before the comma
                    // is the key. For Key("gold") there is no comma, so the closing bracket is
                    // trimmed. The quotation marks stay in the key, which doesn't matter for
                    // comparing.
                    auto [kind, arguments] = mark->getAnnotation().split('(');
                    auto* member = dyn_cast<NamedDecl>(declaration);
                    if (kind != "Key" || !member) continue;
                    const std::string key = arguments.split(',').first.rtrim(')').str();
                    auto [place, isNew] = members.emplace(key, member);
                    // Only what the class itself declares is refused; otherwise a clash within a
                    // base would be reported again for each class derived from it.
                    if (!isNew && one == record)
                        Refuse(declaration, "the key " + key + " belongs to " +
                                                place->second->getQualifiedNameAsString() + " already");
                }
    }

    // Chooses the part for a header and, as a side effect, makes that part include it, so whatever
    // is written for a header must get its part here. The hash wraps at 32 bits, which is defined
    // for unsigned numbers. The reference stays valid because the vector doesn't grow after
    // construction.
    Part& PartOf(const std::string& header) {
        uint32_t hash = 2166136261u;  // FNV: the same in every build
        for (char c : header) hash = (hash ^ static_cast<unsigned char>(c)) * 16777619u;
        Part& part = parts[hash % parts.size()];
        part.headers.insert(header);
        return part;
    }

    // Drops the outermost const and resolves aliases, so a const int field and an int field get
    // the same name. A const below a pointer is part of the type and stays.
    std::string Name(QualType type) const { return type.getCanonicalType().getUnqualifiedType().getAsString(*policy); }
    std::string Name(const TypeDecl* type) const { return Name(context->getTypeDeclType(type)); }
    // Gives source text, not an address: the generated file is where &TypeOf<...> gets its value.
    std::string Identity(QualType type) const { return "&TypeOf<" + Name(type) + ">"; }

    static bool IsMarked(const Decl* declaration) { return declaration->hasAttr<AnnotateAttr>(); }
    // Compares the whole name before the bracket, so "Key" matches Key("gold") but not
    // KeyRing("gold").
    static bool HasMark(const Decl* declaration, llvm::StringRef name) {
        for (auto* mark : declaration->specific_attrs<AnnotateAttr>())
            if (mark->getAnnotation().split('(').first == name) return true;
        return false;
    }

    // What people wrote beside a member: the remark at the end of its line, and its further lines below it.
    std::string RemarkAfter(const Decl* member) {
        const auto& sources = context->getSourceManager();
        // The end location of a declaration is the start of its last token, so the lexer has to
        // step past that token to where the search for the remark begins.
        const auto [file, end] = sources.getDecomposedExpansionLoc(
            Lexer::getLocForEndOfToken(member->getEndLoc(), 0, sources, context->getLangOpts()));
        const llvm::StringRef text = sources.getBufferData(file);
        // The search stops at the end of the member's own line, or it would find the remark of a
        // later member. Two spaces must stand before the slashes.
        const size_t sign = text.substr(0, text.find('\n', end)).find("  // ", end);
        if (sign == llvm::StringRef::npos) return "";
        // The column of the slashes in their line. For four spaces, "int gold;" and then "  //
        // Coins", the sign is at 13 and the column is 15.
        const size_t column = sign + 2 - (text.rfind('\n', sign) + 1);
        auto [first, rest] = text.substr(sign + 5).split('\n');
        std::string remark = first.str();
        // A line below continues the remark only if nothing but spaces stands before slashes in
        // that same column. Code, an empty line or a remark at another indentation ends it, so the
        // next member's text isn't swallowed.
        for (auto [line, below] = rest.split('\n');
             line.find_first_not_of(' ') == column && line.substr(column, 3) == "// ";
             std::tie(line, below) = below.split('\n'))
            remark += " " + line.substr(column + 3).str();
        return remark;
    }

    // What stands right above a class. Headings, which have dashes, are about more than it.
    std::string RemarkAbove(const CXXRecordDecl* record) {
        const auto& sources = context->getSourceManager();
        const auto [file, begin] = sources.getDecomposedExpansionLoc(record->getBeginLoc());
        // Cuts off the indentation before the class on its own line, so that the text ends with
        // the line above it.
        llvm::StringRef above = sources.getBufferData(file).substr(0, begin).rsplit('\n').first;
        std::string remark;
        while (true) {
            // Reads upwards one line at a time and puts each in front of what it has. An empty
            // line, a line of code or a heading with dashes ends the remark.
            auto [before, line] = above.rsplit('\n');
            line = line.trim();
            if (!line.consume_front("// ") || line.starts_with("--")) return remark;
            remark = line.str() + (remark.empty() ? "" : " ") + remark;
            above = before;
        }
    }

    // Who sets the game up, or reads what it tells, sees the remarks of settings and events that have no other words.
    std::string DescriptionOf(const Decl* declaration) {
        // A description given as a mark wins, since MarksOf writes that one anyway and a second
        // would compete with it.
        if (HasMark(declaration, "Description")) return "";
        if (auto* record = dyn_cast<CXXRecordDecl>(declaration))
            return HasMark(record, "Event") ? RemarkAbove(record) : "";
        // Of the members, those with a Key take the remark beside them, and so do all fields of an
        // Event, marked or not.
        auto* owner = dyn_cast<CXXRecordDecl>(declaration->getDeclContext());
        return HasMark(declaration, "Key") || (owner && isa<FieldDecl>(declaration) && HasMark(owner, "Event"))
                   ? RemarkAfter(declaration)
                   : "";
    }

    // Writes the marks of a declaration as constants and gives the name of their list, or {}. Those of a function's
    // parameters are the function's, and begin with the name of the parameter.
    std::string MarksOf(const Decl* declaration, Part& part) {
        std::string entries;
        // A remark becomes a mark like any other, so a reader of the tables finds descriptions in
        // one way wherever they came from.
        if (const std::string description = DescriptionOf(declaration); !description.empty()) {
            const std::string list = "arguments" + std::to_string(part.count++);
            part.definitions += "constexpr Argument " + list + "[] = {" + Quoted(description) + "};\n";
            entries = "{\"Description\", " + list + "}, ";
        }
        const auto add = [&](const AnnotateAttr* mark, const std::string& parameter) {
            // Range(1, 5) splits into Range and 1, 5), and drop_back takes off the bracket. The
            // annotation must therefore have the form that the MARK macro in main gives it.
            auto [name, arguments] = mark->getAnnotation().split('(');
            std::string all = arguments.drop_back().trim().str(), list = "{}";
            // The arguments are pasted as source, not as strings, so they must be constants that
            // can be read in the generated file. A mark Min(0) on a parameter named count becomes
            // Min with the arguments "count", 0.
            if (!parameter.empty()) all = Quoted(parameter) + (all.empty() ? "" : ", ") + all;
            if (!all.empty()) {
                list = "arguments" + std::to_string(part.count++);
                part.definitions += "constexpr Argument " + list + "[] = {" + all + "};\n";
            }
            entries += "{" + Quoted(name) + ", " + list + "}, ";
        };
        for (auto* mark : declaration->specific_attrs<AnnotateAttr>()) add(mark, "");
        if (auto* function = dyn_cast<FunctionDecl>(declaration))
            for (auto* parameter : function->parameters())
                for (auto* mark : parameter->specific_attrs<AnnotateAttr>()) add(mark, parameter->getName().str());
        // C++ has no arrays without elements, so having no marks is written as {}. This comes
        // before the next step, so a static method without marks gets no list just for being
        // static.
        if (entries.empty()) return "{}";
        if (auto* method = dyn_cast<CXXMethodDecl>(declaration); method && method->isStatic())
            entries += "{\"Static\", {}}, ";
        std::string list = "marks" + std::to_string(part.count++);
        part.definitions += "constexpr Mark " + list + "[] = {" + entries + "};\n";
        return list;
    }

    // Looks for Tracked among direct and indirect bases by its bare name; Tracked itself doesn't
    // count. The class must be defined, because CollectBases walks its bases.
    static bool IsTracked(const CXXRecordDecl* record) {
        std::vector<const CXXRecordDecl*> bases;
        std::set<const CXXRecordDecl*> isVirtual;
        CollectBases(record, bases, isVirtual, false);
        return std::ranges::any_of(bases, [](auto* base) { return base->getName() == "Tracked"; });
    }

    // What a handle can do needs the whole class that it refers to, so it stands in that class's table. Whoever has such a
    // handle need only declare the class.
    static bool IsTold(QualType type) {
        auto* handle = dyn_cast_or_null<ClassTemplateSpecializationDecl>(type->getAsCXXRecordDecl());
        if (!handle || handle->getName() != "Handle") return false;
        const QualType target = handle->getTemplateArgs()[0].getAsType();
        auto* record = target->getAsCXXRecordDecl();
        // A handle to a const class or to a template instance is not told elsewhere, because
        // AddHandle is called from WriteClass for the plain class alone. AddShape then writes it
        // where it is used.
        if (!record || target.isConstQualified() || isa<ClassTemplateSpecializationDecl>(record)) return false;
        // If the class is only declared here, its bases can't be seen, and the handle is left to
        // the table of the class.
        return !record->getDefinition() || IsTracked(record->getDefinition());
    }
    void AddHandle(const CXXRecordDecl* record, Part& part) {
        // The lines for the handle are written directly, because AddShape would turn it away
        // through IsTold. WriteClass runs once for each class, so they can't be written twice.
        AddShape(context->getTypeDeclType(record), part);
        const std::string name = "engine::Handle<" + Name(record) + ">";
        part.shapes += "    {&TypeOf<" + name + ">, &ShapeOf<" + name + ">},\n";
    }

    // The operations of a type that values are read and written by, and of all that it holds.
    void AddShape(QualType type, Part& part) {
        // Without this, const Gold and Gold would get two entries in the set and in the table.
        type = type.getCanonicalType().getUnqualifiedType();
        // Operations such as reading and writing a value need the size and the members of the
        // type, which these kinds don't have. A pointer to something other than a class and an
        // abstract class are also left out below.
        if (type->isVoidType() || type->isDependentType() || type->isIncompleteType()) return;
        if (type->isPointerType() && !type->getPointeeType()->isRecordType()) return;
        if (auto* record = type->getAsCXXRecordDecl(); record && record->isAbstract()) return;
        if (IsTold(type)) return;
        std::string name = Name(type);
        // The name goes in before the walk through the arguments, and a type met again in the same
        // part ends here.
        if (!part.shaped.insert(name).second) return;
        part.shapes += "    {&TypeOf<" + name + ">, &ShapeOf<" + name + ">},\n";
        if (auto* instance = dyn_cast_or_null<ClassTemplateSpecializationDecl>(type->getAsCXXRecordDecl())) {
            // A template from outside the standard library gets its own operations, but what it
            // holds isn't followed.
            if (!instance->isInStdNamespace() && instance->getName() != "Handle") return;
            if (instance->getName() == "function" || instance->getName() == "basic_string") return;
            const auto& arguments = instance->getTemplateArgs();
            // Two are enough for the key and value of a map. The second argument of a vector is
            // its allocator, which is skipped.
            for (unsigned i = 0; i < std::min(2u, arguments.size()); ++i)
                if (arguments[i].getKind() == TemplateArgument::Type) {
                    QualType inner = arguments[i].getAsType();
                    if (auto* record = inner->getAsCXXRecordDecl(); record && record->getName() == "allocator")
                        continue;
                    // Asking whether the type is complete makes clang instantiate a template that
                    // has only been named so far. Without it AddShape would take the inner type
                    // for incomplete and leave it out.
                    compiler.getSema().isCompleteType(SourceLocation(), inner);
                    AddShape(inner, part);
                }
        }
    }

    // The name by which the tables can reach a declared type, private ones included.
    std::string ParameterEntries(const std::vector<std::pair<std::string, QualType>>& parameters, size_t required) {
        std::string entries;
        size_t i = 0;
        for (auto& [name, type] : parameters) {
            // A function pointer is handed over as a value of its own type; taking off the pointer
            // would leave a bare function type, of which there are no values.
            const bool isPointer = type->isPointerType() && !type->isFunctionPointerType();
            const char* form = type->isReferenceType() ? "Reference" : isPointer ? "Pointer" : "Value";
            // The table names the type behind a reference or pointer, and the form says how it is
            // passed: const Gold& gives Gold with Form::Reference.
            QualType bare = type->isReferenceType() || isPointer ? type->getPointeeType() : type;
            // Parameters from number required onwards can be left out and get the extra true. With
            // three parameters of which two are required, that is the one at index 2.
            entries += "{" + Quoted(name) + ", " + Identity(bare) + ", Parameter::Form::" + form +
                       (i++ >= required ? ", true" : "") + "}, ";
        }
        return entries;
    }

    // Keeps const and reference, unlike Name, because the call needs the parameter's exact type: a
    // const game::Gold& at index 1 becomes Give<const game::Gold &>(a[1]).
    std::string Given(QualType type, size_t i) {
        std::string name = type.getCanonicalType().getAsString(*policy);
        return "Give<" + name + ">(a[" + std::to_string(i) + "])";
    }

    // Builds one row of a function table: marks, name, parameters, result type and a lambda that
    // makes the call. The lambda captures nothing, so it can serve as a plain function pointer.
    // The lists that the row names go into the part's definitions first; the caller puts the row
    // itself where it belongs.
    std::string FunctionEntry(const FunctionDecl* function, const CXXRecordDecl* owner, Part& part) {
        std::vector<std::pair<std::string, QualType>> parameters;
        std::string arguments;
        for (auto* parameter : function->parameters()) {
            arguments += (parameters.empty() ? "" : ", ") + Given(parameter->getType(), parameters.size());
            parameters.emplace_back(parameter->getName().str(), parameter->getType());
            // A reference counts as the type it refers to. Pointers get no operations from here,
            // since the called function is given the address and no value has to be made.
            if (!parameter->getType()->isPointerType()) AddShape(parameter->getType().getNonReferenceType(), part);
        }
        std::string list = "{}";
        if (!parameters.empty()) {
            list = "parameters" + std::to_string(part.count++);
            part.definitions += "const Parameter " + list + "[] = {" +
                                ParameterEntries(parameters, function->getMinRequiredArguments()) + "};\n";
        }
        auto* method = dyn_cast<CXXMethodDecl>(function);
        // A method is called on o, which must point to an owner object; a virtual one still
        // reaches its override. A static method or free function is called by its qualified name
        // and ignores o, and a free function has no owner to name.
        std::string call = method && !method->isStatic()
                               ? "static_cast<" + Name(owner) + "*>(o)->" + function->getNameAsString()
                               : function->getQualifiedNameAsString();
        call += "(" + arguments + ")";
        QualType result = function->getReturnType();
        std::string body = "[]([[maybe_unused]] void* o, [[maybe_unused]] void** a, [[maybe_unused]] void* r) { ";
        if (result->isVoidType()) {
            body += call + "; }";
        } else if (result->isReferenceType() || result->isPointerType()) {
            // A returned reference or pointer is dropped and r stays untouched; the cast keeps
            // nodiscard functions from causing a warning.
            body += "(void)" + call + "; }";
        } else {
            // The result is assigned, not constructed, so r must point to a living object of the
            // result type. With a null r the call is made and its result thrown away.
            body += "auto value = " + call + "; if (r) *static_cast<" + Name(result) + "*>(r) = std::move(value); }";
        }
        return "{{" + MarksOf(function, part) + "}, " + Quoted(function->getName()) + ", " + list + ", " +
               Identity(result.getNonReferenceType()) + ", " + body + "}";
    }

    void AddFacts(const std::string& fullName, const std::string& rest, const std::string& header, Part& part) {
        // The last :: in Store<game::Gold> is inside the brackets and would give the name "Gold>",
        // so an instance keeps its full name. For game::economy::Shop the short name is Shop.
        size_t colon = fullName.find('<') == std::string::npos ? fullName.rfind("::") : std::string::npos;
        std::string name = colon == std::string::npos ? fullName : fullName.substr(colon + 2);
        // Designated initialisers have to follow the order in which Facts declares its members.
        // Callers must therefore put together rest in that order, and a new fact must be added at
        // its proper place.
        part.facts += "    {.type = &TypeOf<" + fullName + ">, .fullName = " + Quoted(fullName) +
                      ", .name = " + Quoted(name) + rest + ", .module = " + Quoted(options.module) +
                      (header.empty() ? "" : ", .header = " + Quoted(header)) + "},\n";
    }

    void WriteEnumeration(const EnumDecl* enumeration, const std::string& header) {
        Part& part = PartOf(header);
        std::string list = "enumerators" + std::to_string(part.count++), entries;
        for (auto* enumerator : enumeration->enumerators())
            entries +=
                "{" + Quoted(enumerator->getName()) + ", " + llvm::toString(enumerator->getInitVal(), 10) + "}, ";
        // An enumeration without enumerators gets no entry at all, because the array would have no
        // elements.
        if (entries.empty()) return;
        part.definitions += "constexpr Enumerator " + list + "[] = {" + entries + "};\n";
        AddShape(context->getTypeDeclType(enumeration), part);
        std::string marks = MarksOf(enumeration, part);
        AddFacts(Name(enumeration), ", .isEnumeration = true, .marks = " + marks + ", .enumerators = " + list, header,
                 part);
    }

    static void CollectBases(const CXXRecordDecl* record, std::vector<const CXXRecordDecl*>& bases,
                             std::set<const CXXRecordDecl*>& isVirtual, bool belowVirtual) {
        // Goes depth first: each base is followed by its own bases, and the class asked about
        // isn't in the list. A base reached by two paths is listed once.
        for (auto& base : record->bases()) {
            auto* declaration = base.getType()->getAsCXXRecordDecl();
            if (!declaration || !(declaration = declaration->getDefinition())) continue;
            if (std::ranges::find(bases, declaration) == bases.end()) bases.push_back(declaration);
            // What lies below a virtual base has no fixed place in the object either. If D derives
            // virtually from B, and B from A, both count as virtual. One virtual path is enough,
            // even if the base was listed earlier by another.
            if (belowVirtual || base.isVirtual()) isVirtual.insert(declaration);
            CollectBases(declaration, bases, isVirtual, belowVirtual || base.isVirtual());
        }
    }

    void WriteClass(const CXXRecordDecl* record, const std::string& header) {
        // Nested classes and enumerations stand in the same header and so land in the same part;
        // they get complete entries of their own before this one begins.
        for (Decl* inner : record->decls()) Visit(inner);

        CheckNumber(record);
        CheckKeys(record);
        Part& part = PartOf(header);
        const std::string name = Name(record);
        // A marked class and one named Needs show their public fields without a mark on each;
        // elsewhere a field needs its own mark.
        const bool marked = IsMarked(record), isNeeds = record->getName() == "Needs";
        std::string rest = BasesOf(record, part);
        const bool hasBases = !rest.empty();
        std::string members = MembersOf(record, part, marked || isNeeds);
        if (!members.empty()) rest += ", .members = " + members;
        // A class that is marked or has bases should be creatable even if it declares no
        // constructor, so ConstructorsOf is told to look for the implicit one.
        std::string constructors = ConstructorsOf(record, part, marked || hasBases);
        if (!constructors.empty()) rest += ", .constructors = " + constructors;

        std::string functions;
        // A method marked Key or Field is read like a member, and MembersOf has written it
        // already.
        for (auto* method : record->methods())
            if (IsMarked(method) && !HasMark(method, "Key") && !HasMark(method, "Field"))
                functions += "    " + FunctionEntry(method, record, part) + ",\n";
        if (!functions.empty()) {
            std::string list = "functions" + std::to_string(part.count++);
            part.definitions += "const Function " + list + "[] = {\n" + functions + "};\n";
            rest += ", .functions = " + list;
        }
        if (HasMark(record, "Record")) rest += ", .merge = " + MergeOf(record);
        if (record->isPolymorphic())
            rest += ", .id = &typeid(" + name + "), .overrides = " + Quoted(OverridesOf(record));
        // An unmarked class without listed members still gets its facts, but its operations are
        // written only where something else uses it as a value.
        if (marked || !members.empty()) AddShape(context->getTypeDeclType(record), part);
        if (IsTracked(record)) AddHandle(record, part);

        std::string marks = MarksOf(record, part);
        AddFacts(name, std::string(record->isAbstract() ? ", .isAbstract = true" : "") + ", .marks = " + marks + rest,
                 header, part);
    }

    // Nobody's progress may hang on whether somebody thought of a second device.
    std::string MergeOf(const CXXRecordDecl* record) {
        std::vector<const CXXRecordDecl*> classes;
        std::set<const CXXRecordDecl*> isVirtual;
        CollectBases(record, classes, isVirtual, false);
        classes.push_back(record);
        const std::string name = Name(record);
        // A rule in a base will do. Only the name and the number of parameters are looked at;
        // whether the types fit shows when the generated call is compiled. Operators and
        // destructors have no identifier, and getName may not be called on them.
        const bool hasRule = std::ranges::any_of(classes, [](auto* one) {
            return std::ranges::any_of(one->methods(), [](auto* method) {
                return method->getIdentifier() && method->getName() == "MergeFromOther" && method->getNumParams() == 2;
            });
        });
        if (!hasRule)
            Refuse(record, "a saved record needs a rule for players with two devices: void MergeFromOther(const " +
                               record->getNameAsString() + "& newest, const " + record->getNameAsString() + "* last)");
        // newest is dereferenced and must point to a record. last is passed on as a pointer, so
        // null can be handed through for it.
        return "[](void* mine, const void* newest, const void* last) { static_cast<" + name +
               "*>(mine)->MergeFromOther(*static_cast<const " + name + "*>(newest), static_cast<const " + name +
               "*>(last)); }";
    }

    // The names of all functions that the class, or one of its bases, has taken over from another class.
    static std::string OverridesOf(const CXXRecordDecl* record) {
        std::vector<const CXXRecordDecl*> bases;
        std::set<const CXXRecordDecl*> isVirtual;
        CollectBases(record, bases, isVirtual, false);
        std::set<std::string> names;
        auto add = [&](const CXXRecordDecl* from) {
            // Destructors and operators are left out for want of an identifier. The set sorts the
            // names, so the text stays equal from run to run.
            for (auto* method : from->methods())
                if (method->size_overridden_methods() > 0 && method->getIdentifier())
                    names.insert(method->getNameAsString());
        };
        add(record);
        for (auto* base : bases) add(base);
        // The spaces at both ends let a reader look for " Draw " and not hit a longer name such as
        // DrawAll. Without overrides the text is one space.
        std::string text = " ";
        for (auto& name : names) text += name + " ";
        return text;
    }

    // An instance of a template has a table of its own where it is a base with marked members, or is offered to others.
    void WriteInstance(const CXXRecordDecl* record, Part& part, bool isOffered) {
        bool hasMarks = false;
        // A nested class's marks are about that class, so they give the instance no table.
        for (auto* inner : record->decls()) hasMarks |= !isa<CXXRecordDecl>(inner) && IsMarked(inner);
        // The instance is remembered only once it is going to be written. One met first as a base
        // without marks can still get its table later, when a member offers it. The set spans all
        // parts, so the table goes to the part that asks first.
        if (!(hasMarks || isOffered) || !writtenInstances.insert(record).second) return;
        std::string rest = BasesOf(record, part), members = MembersOf(record, part, false);
        if (!members.empty()) rest += ", .members = " + members;
        if (record->isPolymorphic())
            rest += ", .id = &typeid(" + Name(record) + "), .overrides = " + Quoted(OverridesOf(record));
        AddFacts(Name(record), rest, "", part);
    }

    void AddOffered(QualType type, Part& part) {
        // Takes off a reference and one pointer, so Store<int>& and Store<int>* both lead to
        // Store<int>. An ordinary class ends here, as it isn't a template instance.
        type = type.getCanonicalType().getNonReferenceType();
        if (type->isPointerType()) type = type->getPointeeType();
        auto* instance = dyn_cast_or_null<ClassTemplateSpecializationDecl>(type->getAsCXXRecordDecl());
        if (!instance || !instance->getDefinition()) return;
        if (!instance->isInStdNamespace()) return WriteInstance(instance->getDefinition(), part, true);
        const auto& arguments = instance->getTemplateArgs();  // such as std::unique_ptr<Store<int>>
        if (arguments.size() && arguments[0].getKind() == TemplateArgument::Type)
            AddOffered(arguments[0].getAsType(), part);
    }

    // Writes the list of all bases and gives the fact that names it.
    std::string BasesOf(const CXXRecordDecl* record, Part& part) {
        const std::string name = Name(record);
        std::vector<const CXXRecordDecl*> bases;
        std::set<const CXXRecordDecl*> isVirtual;
        CollectBases(record, bases, isVirtual, false);
        // An empty answer is also how WriteClass learns that there are no bases.
        if (bases.empty()) return "";
        std::string list = "bases" + std::to_string(part.count++), entries;
        for (auto* base : bases) {
            std::string to = Name(base);
            entries += "{&TypeOf<" + to + ">, ";
            // A virtual base has to be found in the living object, so it gets a function and
            // offset 0. For the others the cast is tried on the made-up address 4096: a base 16
            // bytes in gives 4112 - 4096 = 16. Address 0 wouldn't do, because casting a null
            // pointer gives null without moving it.
            entries += isVirtual.contains(base) ? "0, [](void* o) -> void* { return static_cast<" + to +
                                                      "*>(static_cast<" + name + "*>(o)); }}, "
                                                : "(char*)(" + to + "*)(" + name + "*)4096 - (char*)4096}, ";
            // An instance used as a base isn't written by Visit, so this is where its own marked
            // members get into the tables.
            if (isa<ClassTemplateSpecializationDecl>(base) && !base->isInStdNamespace())
                WriteInstance(base, part, false);
        }
        part.definitions += "const Base " + list + "[] = {" + entries + "};\n";
        return ", .bases = " + list;
    }

    std::string MembersOf(const CXXRecordDecl* record, Part& part, bool publicToo) {
        const std::string owner = Name(record);
        std::string entries;
        for (auto* declaration : record->decls()) {
            if (auto* field = dyn_cast<FieldDecl>(declaration)) {
                const bool marked = IsMarked(field);
                if (!marked && !(publicToo && field->getAccess() == AS_public)) continue;
                // A bit-field has no address or byte offset to give. A marked one is an error; an
                // unmarked public one is passed over, like a field without a name.
                if (field->isBitField() && marked) Refuse(field, "a marked member can't be a bit-field");
                if (field->isBitField() || field->getName().empty()) continue;
                QualType type = field->getType();
                const bool isReference = type->isReferenceType();
                if (isReference) type = type->getPointeeType();
                // Unmarked fields of ordinary classes are listed without asking for operations on
                // their types; those of an Event are included.
                if (marked || HasMark(record, "Event")) AddShape(type, part);
                if (HasMark(field, "Provides")) AddOffered(type, part);
                entries += "    {{" + MarksOf(field, part) + "}, " + Quoted(field->getName()) + ", " + Identity(type) +
                           ", " + AccessOf(field) + ", ";
                if (isReference) {  // read like a property, by the address of what it refers to
                    // The offset is -1 because a reference has no address of its own, and the
                    // lambda hands over the address of the object behind it.
                    entries += "-1, [](const void* o, Member::Use use, void* c) { use(c, &static_cast<const " + owner +
                               "*>(o)->" + field->getNameAsString() + "); }, nullptr, &TypeOf<" + owner + ">},\n";
                } else {
                    // The plain case: the member is found by its offset from the object, so it
                    // needs neither a getter nor a setter function.
                    entries += "(ptrdiff_t)__builtin_offsetof(" + owner + ", " + field->getNameAsString() +
                               "), nullptr, nullptr, &TypeOf<" + owner + ">},\n";
                }
            } else if (auto* constant = dyn_cast<VarDecl>(declaration);
                       constant && constant->getAccess() == AS_public && HasMark(record, "Constants")) {
                // A constant belongs to no object, so the lambda leaves its first argument unnamed
                // and passes the address of the static variable.
                entries += "    {{" + MarksOf(constant, part) + "}, " + Quoted(constant->getName()) + ", " +
                           Identity(constant->getType()) + ", Access::Public, Member::ofStatic, " +
                           "[](const void*, Member::Use use, void* c) { use(c, &" + owner +
                           "::" + constant->getNameAsString() + "); }, nullptr, &TypeOf<" + owner + ">},\n";
            } else if (isa<VarDecl>(declaration) && IsMarked(declaration)) {
                Refuse(declaration, "a marked member can't be static");
            } else if (auto* getter = dyn_cast<CXXMethodDecl>(declaration);
                       getter && (HasMark(getter, "Key") || HasMark(getter, "Field"))) {
                entries += PropertyEntry(getter, record, owner, part);
            }
        }
        if (entries.empty()) return "";
        std::string list = "members" + std::to_string(part.count++);
        part.definitions += "const Member " + list + "[] = {\n" + entries + "};\n";
        return list;
    }

    std::string PropertyEntry(const CXXMethodDecl* getter, const CXXRecordDecl* record, const std::string& owner,
                              Part& part) {
        QualType type = getter->getReturnType().getNonReferenceType();
        AddShape(type, part);
        const std::string value = Name(type), name = getter->getNameAsString();
        std::string set = "nullptr";
        // A property can be set if the same class has a method named Set plus the getter's name
        // with one parameter: SetGold for Gold. Otherwise the setter stays nullptr. The value
        // handed in must be of the getter's type, which the generated cast assumes.
        for (auto* method : record->methods())
            if (method->getNameAsString() == "Set" + name && method->getNumParams() == 1)
                set = "[](void* o, const void* v) { static_cast<" + owner + "*>(o)->Set" + name +
                      "(*static_cast<const " + value + "*>(v)); }";
        // A getter that returns by value makes a temporary, which the reference v keeps alive
        // until the lambda ends. What use receives must therefore not be kept beyond the call.
        return "    {{" + MarksOf(getter, part) + "}, " + Quoted(name) + ", " + Identity(type) + ", " +
               AccessOf(getter) +
               ", -1, [](const void* o, Member::Use use, void* c) { const auto& v = static_cast<const " + owner +
               "*>(o)->" + name + "(); use(c, &v); }, " + set + ", &TypeOf<" + owner + ">},\n";
    }

    static std::string AccessOf(const Decl* declaration) {
        return declaration->getAccess() == AS_private     ? "Access::Private"
               : declaration->getAccess() == AS_protected ? "Access::Protected"
                                                          : "Access::Public";
    }

    std::string ConstructorsOf(const CXXRecordDecl* record, Part& part, bool wanted) {
        if (record->isAbstract()) return "";
        const std::string name = Name(record);
        std::string entries;
        auto add = [&](const std::vector<std::pair<std::string, QualType>>& parameters, size_t required,
                       const std::string& body, bool fromNeeds) {
            std::string list = "{}";
            if (!parameters.empty()) {
                list = "parameters" + std::to_string(part.count++);
                part.definitions +=
                    "const Parameter " + list + "[] = {" + ParameterEntries(parameters, required) + "};\n";
                for (auto& [_, type] : parameters)
                    if (!type->isReferenceType() && !type->isPointerType()) AddShape(type, part);
            }
            // Each constructor is stored with the matching delete for exactly this class, so an
            // object made by new here can be destroyed by someone who holds only a void pointer.
            entries += "    {" + list + ", []([[maybe_unused]] void** a, [[maybe_unused]] int n) -> void* { " + body +
                       " }, [](void* o) { delete static_cast<" + name + "*>(o); }" + (fromNeeds ? ", true" : "") +
                       "},\n";
        };

        // A class with a needs member is built as an aggregate, and any constructors are ignored.
        // All fields of Needs count as required. Fields store of type Store& and count of type int
        // give new Shop{.needs = {Give<Store &>(a[0]), Give<int>(a[1])}}.
        if (auto* needs = NeedsOf(record)) {
            std::vector<std::pair<std::string, QualType>> parameters;
            std::string values;
            for (auto* field : needs->fields()) {
                values += (parameters.empty() ? "" : ", ") + Given(field->getType(), parameters.size());
                parameters.emplace_back(field->getName().str(), field->getType());
            }
            add(parameters, parameters.size(), "return new " + name + "{.needs = {" + values + "}};", true);
        } else {
            for (auto* constructor : record->ctors()) {
                if (constructor->isImplicit() || constructor->isDeleted() || constructor->isCopyOrMoveConstructor())
                    continue;
                std::vector<std::pair<std::string, QualType>> parameters;
                for (auto* parameter : constructor->parameters())
                    parameters.emplace_back(parameter->getName().str(), parameter->getType());
                const size_t required = constructor->getMinRequiredArguments();
                std::string body;
                // Default values are left to the compiler by writing one call for each possible
                // number of arguments. With two parameters of which one is required, the body is:
                // if n is 1, return new with a[0]; then return new with a[0] and a[1]. The last
                // call has no condition, so the lambda returns in any case.
                for (size_t count = required; count <= parameters.size(); ++count) {
                    std::string values;
                    for (size_t i = 0; i < count; ++i) values += (i ? ", " : "") + Given(parameters[i].second, i);
                    if (count < parameters.size()) body += "if (n == " + std::to_string(count) + ") ";
                    body += "return new " + name + "(" + values + "); ";
                }
                add(parameters, required, body, false);
            }
        }
        if (entries.empty() && wanted) {
            // Clang declares implicit constructors only when they are needed, so looking through
            // ctors() can miss this one. The lookup declares it, which is why the const has to be
            // cast away. It may be deleted, for instance because of a reference member without a
            // value.
            auto* made = compiler.getSema().LookupDefaultConstructor(const_cast<CXXRecordDecl*>(record));
            if (made && !made->isDeleted()) add({}, 0, "return new " + name + "(); ", false);
        }
        if (entries.empty()) return "";
        std::string list = "constructors" + std::to_string(part.count++);
        part.definitions += "const Constructor " + list + "[] = {\n" + entries + "};\n";
        return list;
    }

    // Both names have to fit, the field needs and its class Needs, and the field must be declared
    // in the class itself; an inherited one isn't found.
    static const CXXRecordDecl* NeedsOf(const CXXRecordDecl* record) {
        for (auto* field : record->fields())
            if (field->getName() == "needs")
                if (auto* needs = field->getType()->getAsCXXRecordDecl(); needs && needs->getName() == "Needs")
                    return needs->getDefinition();
        return nullptr;
    }

    // WritePart defines this symbol and WriteIndex declares it, so both take the name from here.
    std::string PartName(int i) const { return "part_" + Identifier(options.module) + "_" + std::to_string(i); }

    void WritePart(int i) {
        Part& part = parts[i];
        std::string text =
            "// Made from the headers of " + options.module + " by tools/types.\n#include \"engine/types/Tables.h\"\n";
        for (auto& header : part.headers) text += "#include \"" + header + "\"\n";
        // The tables take offsets in classes that aren't of standard layout and name deprecated
        // members as well, so warnings about that would repeat in each part.
        text +=
            "#pragma clang diagnostic ignored \"-Winvalid-offsetof\"\n"
            "#pragma clang diagnostic ignored \"-Wdeprecated-declarations\"\n"
            "#pragma clang diagnostic ignored \"-Wimplicitly-unsigned-literal\"\n"
            "#pragma clang diagnostic ignored \"-Wunused\"\n\n"
            "namespace engine::types {\nnamespace {\n" +
            part.definitions;
        // Adds an array to the text and returns what the Part should hold for it: the array's
        // name, or {} if it would be empty. The four calls must come before the Part is added,
        // since it refers to the arrays.
        auto list = [&](const char* type, const char* name, const std::string& entries) {
            if (!entries.empty()) text += std::string("const ") + type + " " + name + "[] = {\n" + entries + "};\n";
            return entries.empty() ? "{}" : name;
        };
        std::string facts = list("Facts", "allFacts", part.facts);
        std::string shapes = list("std::pair<Type*, const Shape*>", "allShapes", part.shapes);
        std::string functions = list("Function", "allFunctions", part.functions);
        std::string aliases = list("std::pair<std::string_view, const Type*>", "allAliases", part.aliases);
        // The first bracket closes the unnamed namespace, which keeps names like marks7 private to
        // this file. A const object at namespace level is private too unless it is declared extern
        // first, and the index has to reach the Part.
        text += "}\nextern const Part " + PartName(i) + ";\nconst Part " + PartName(i) + " = {" + facts + ", " +
                shapes + ", " + functions + ", " + aliases + "};\n}\n";
        WriteIfChanged(options.out + "/" + std::to_string(i) + ".cpp", text);
    }

    void WriteIndex() {
        std::string text = "// Made by tools/types.\n#include \"engine/types/Tables.h\"\n\nnamespace engine::types {\n";
        std::string partList, useList;
        for (int i = 0; i < options.parts; ++i) {
            text += "extern const Part " + PartName(i) + ";\n";
            partList += "&" + PartName(i) + ", ";
        }
        // Modules in use are only declared here; each is defined by its own index, so a name
        // without one fails at linking.
        for (auto& use : options.uses) {
            text += "extern const Module module_" + Identifier(use) + ";\n";
            useList += "&module_" + Identifier(use) + ", ";
        }
        text += "static const Part* const parts[] = {" + partList + "};\n";
        // There is at least one part, but there may be no modules in use, and an array without
        // elements isn't allowed.
        if (!useList.empty()) text += "static const Module* const uses[] = {" + useList + "};\n";
        const std::string self = "module_" + Identifier(options.module);
        text += "extern const Module " + self + ";\nconst Module " + self + " = {" + Quoted(options.module) +
                ", parts, " + (useList.empty() ? "{}" : "uses") + "};\n}\n";
        WriteIfChanged(options.out + "/index.cpp", text);
    }

    const Options& options;
    CompilerInstance& compiler;
    ASTContext* context = nullptr;
    std::unique_ptr<PrintingPolicy> policy;
    std::vector<Decl*> found;
    std::vector<Part> parts;
    std::set<const CXXRecordDecl*> writtenInstances;
    std::map<std::string, const CXXRecordDecl*> numbers;
};

class Action : public ASTFrontendAction {
public:
    explicit Action(const Options& options) : options(options) {}
    std::unique_ptr<ASTConsumer> CreateASTConsumer(CompilerInstance& compiler, llvm::StringRef) override {
        // Tables are made from declarations alone, so skipping the bodies saves most of the work.
        // It must be set here, before parsing starts.
        compiler.getFrontendOpts().SkipFunctionBodies = true;
        return std::make_unique<Writer>(options, compiler);
    }

private:
    const Options& options;
};

}  // namespace

int main(int count, char** values) {
    Options options;
    std::string depfile;
    int i = 1;
    auto split = [](const std::string& text, char at) {
        std::vector<std::string> parts;
        std::stringstream stream(text);
        for (std::string part; std::getline(stream, part, at);)
            if (!part.empty()) parts.push_back(part);
        return parts;
    };
    for (; i < count && std::string(values[i]) != "--"; ++i) {
        std::string value = values[i];
        // Moves i to the option's value, so the loop doesn't read it as a header. An option at the
        // very end gets an empty string.
        auto next = [&] { return std::string(i + 1 < count ? values[++i] : ""); };
        if (value == "--module")
            options.module = next();
        else if (value == "--root")
            options.root = next();
        else if (value == "--out")
            options.out = next();
        else if (value == "--parts")
            options.parts = std::max(1, std::stoi(next()));
        else if (value == "--depfile")
            depfile = next();
        else if (value.starts_with("uses="))
            options.uses = split(value.substr(5), ',');
        else
            options.headers.push_back(value);
    }
    // The first argument after -- is the compiler's own name, since the invocation expects a whole
    // command line. Without a -- the loop ends with i equal to count, and min keeps the range
    // empty instead of starting past the end.
    options.compiler.assign(values + std::min(i + 1, count), values + count);
    std::filesystem::create_directories(options.out);

    // Marks.h comes first and MARK is then replaced, so that the headers below are read with marks
    // as annotations. MARK("Key", "gold") joins its pieces to the annotation Key("gold"), with the
    // arguments as they were typed. The parts include the headers without this replacement.
    std::string text =
        "#include \"engine/types/Marks.h\"\n#undef MARK\n"
        "#define MARK(name, ...) [[clang::annotate(name \"(\" #__VA_ARGS__ \")\")]]\n";
    for (auto& header : options.headers) text += "#include \"" + header + "\"\n";

    auto files = llvm::makeIntrusiveRefCnt<llvm::vfs::OverlayFileSystem>(llvm::vfs::getRealFileSystem());
    auto memory = llvm::makeIntrusiveRefCnt<llvm::vfs::InMemoryFileSystem>();
    // The buffer refers to text without copying it, so text must stay unchanged until the
    // invocation has run.
    memory->addFile("/main.cpp", 0, llvm::MemoryBuffer::getMemBuffer(text));
    // The layer pushed last is asked first: /main.cpp comes from memory and everything else from
    // the disk.
    files->pushOverlay(memory);
    auto manager = llvm::makeIntrusiveRefCnt<FileManager>(FileSystemOptions(), files);

    std::vector<std::string> arguments = options.compiler;
    for (const char* extra : {"-fsyntax-only", "-w", "/main.cpp"}) arguments.push_back(extra);
    // The dependencies are listed for index.cpp, which is written in each good run, so a change in
    // any header that was read calls for the tool again.
    if (!depfile.empty()) arguments.insert(arguments.end(), {"-MD", "-MF", depfile, "-MT", options.out + "/index.cpp"});
    tooling::ToolInvocation invocation(arguments, std::make_unique<Action>(options), manager.get());
    // This is false for errors that Refuse reported too, so a build stops at them as it does at a
    // syntax error.
    if (!invocation.run()) return 1;

    // The file in memory is nowhere on the disk: left in, it would count as missing and run us again in every build.
    std::stringstream dependencies;
    dependencies << std::ifstream(depfile).rdbuf();
    std::string names = dependencies.str();
    // The ten characters are the space and /main.cpp. The old text has been read completely by
    // now, because opening the file for writing empties it.
    if (size_t at = names.find(" /main.cpp"); at != names.npos) names.erase(at, 10);
    std::ofstream(depfile) << names;
    return 0;
}
