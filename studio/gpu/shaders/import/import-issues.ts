/*
 * Builds the error records that refuse an import, and checks parsed code for names, directives and
 * function parameters that an imported shader can't have. The three checks run independently and
 * their lists are joined, so a fault in one doesn't hide those of another. Names and parameters
 * are judged on the parsed records, while an extension directive is quoted from the text between
 * its offsets.
 */
import type { GlslSource, GlslToken, ImportIssue } from './records'

interface Place {
  line: number
  column: number
}

export function importIssue(code: string, message: string, at?: Place, construct?: string): ImportIssue {
  return {
    severity: 'error',
    code,
    message,
    ...(at && { line: at.line, column: at.column }),
    ...(construct !== undefined && { construct }),
  }
}

export function unsupported(message: string, construct: string, at?: Place): ImportIssue {
  return importIssue('import_unsupported', message, at, construct)
}

/** The language's own. */
const GLSL_MACROS: ReadonlySet<string> = new Set(['__VERSION__', '__LINE__', '__FILE__'])

/** What no dialect may do. */
export function checkImportedCode(source: GlslSource, allowedNames: readonly string[]): ImportIssue[] {
  return [
    ...checkImportNames(source, allowedNames),
    ...checkImportDirectives(source),
    ...checkPictureParameters(source),
  ]
}

function checkImportNames({ uses }: GlslSource, allowed: readonly string[]): ImportIssue[] {
  return [...uses].flatMap(([name, [first]]) => {
    // These start with `__` as well, so they have to pass before the prefix test.
    if (GLSL_MACROS.has(name)) return []
    const prefix = /^(?:fx_|__)/.exec(name)?.[0]
    if (prefix) {
      const message = `${name}: names starting ${prefix} are reserved for the engine.`
      return importIssue('shader_reserved_name', message, first)
    }
    // Other names pass here; a `gl_` name needs a place in the dialect's list, and only its first
    // use is reported.
    if (!name.startsWith('gl_') || allowed.includes(name)) return []
    return unsupported(`${name} has no meaning in an imported shader.`, name, first)
  })
}

function checkImportDirectives({ directives, text }: GlslSource): ImportIssue[] {
  return directives.flatMap((directive) => {
    if (directive.name === 'include') {
      return unsupported('#include is not supported: paste the code instead.', '#include', directive)
    }
    const line = text.slice(directive.offset, directive.end).trim()
    if (directive.name !== 'extension' || line.includes('GL_OES_standard_derivatives')) return []
    return unsupported(`${line}: extensions are not supported.`, '#extension', directive)
  })
}

/** Functions may take flat pictures one by one. */
function checkPictureParameters({ functions, tokens }: GlslSource): ImportIssue[] {
  return functions.flatMap(({ name, params }) =>
    params.flatMap(({ start, end }) => {
      const words = tokens.slice(start, end)
      const type = words.find(({ text }) => /sampler|image\dD/i.test(text) && isTypeWord(text))
      // `sampler2D` alone passes, but a bracket among the parameter's tokens, as in `sampler2D
      // t[4]`, makes it an array and is refused.
      if (!type || (type.text === 'sampler2D' && words.every(({ text }) => text !== '['))) return []
      return unsupported(`${name} takes a ${type.text}: functions read single 2D pictures.`, type.text, type)
    }),
  )
}

/**
 * Matches from the start of the word, so a parameter called `mySampler` isn't taken for a type.
 */
function isTypeWord(text: GlslToken['text']): boolean {
  return /^[iu]?(?:sampler|image)(?:\d|Cube|Buffer|$)/.test(text)
}
