/*
 * Decides which licence and author to record for an imported shader and what to warn about. The
 * comments ahead of the first token or directive are joined into a header, which is searched only
 * where a better source is silent. Comments further down never set the licence; they can only
 * raise a warning that a notice there covers a part. Blank text is turned into undefined, which
 * lets the `??` chains pass on to the next source.
 */
import type { GlslComment, GlslSource, LicenceWarning, ShaderDialect } from './records'

interface Credits {
  license?: string
  author?: string
}

const MAX_LENGTH = 120
const SHADERTOY_DEFAULT = 'CC BY-NC-SA 3.0 (Shadertoy default)'

/** Names that stand for themselves in a comment. */
const KNOWN_LICENCES: readonly [pattern: RegExp, name: string][] = [
  [/\bCC0\b/i, 'CC0'],
  [/\bpublic domain\b/i, 'Public domain'],
  [/\bunlicense\b/i, 'Unlicense'],
  [/\bMIT\b(?= licen[cs]e|\s*$|[.,;)])|\blicen[cs]ed?\b.{0,24}\bMIT\b/im, 'MIT'],
  [/\bPermission is hereby granted, free of charge\b/i, 'MIT'],
  [/\bApache(?: License)?,? (?:Version )?2(?:\.0)?\b/i, 'Apache 2.0'],
  [/\bBSD[- ](?:2|3)[- ]clause\b/i, 'BSD'],
  [/\bLGPL\b|\bLesser General Public License\b/i, 'LGPL'],
  [/\bGPL(?:v?[23])?\b|\bGeneral Public License\b/i, 'GPL'],
  [/\bMozilla Public License\b|\bMPL\b/i, 'MPL'],
  [/\bWTFPL\b/i, 'WTFPL'],
]

const AUTHOR_LINES = [
  /\bauthors? ?[:=]([^*]+)/i,
  /\b(?:created|written|made|coded|shader) by ?:?([^*]+)/i,
  /(?:\bcopyright\b|©) ?(?:\(c\)|©)? ?(?:\d{4}(?: ?[-–,] ?\d{4})*)?,? ?(?:by )?([^*]+)/i,
]

/** Whose word counts: the person's, then the code's opening comments, then what the file says of itself. */
export function resolveImportLicence(
  dialect: ShaderDialect,
  { tokens, directives, comments }: GlslSource,
  stated: Credits,
  metadata: Credits,
): { license: string; author?: string; warnings: LicenceWarning[] } {
  const codeStart = Math.min(tokens[0]?.offset ?? Infinity, directives[0]?.offset ?? Infinity)
  const isHeader = ({ offset }: GlslComment) => offset < codeStart
  const header = comments
    .filter(isHeader)
    .map(({ text }) => text)
    .join('\n')
  // Kept apart from `license`, as a licence taken from metadata or the Shadertoy default doesn't
  // silence the snippet warning below.
  const own = trimmed(stated.license) ?? readLicence(header)
  const license =
    own ?? trimmed(metadata.license) ?? (dialect === 'shadertoy' ? SHADERTOY_DEFAULT : undefined)
  // Here metadata goes before the header comments, unlike for the licence.
  const author = trimmed(stated.author) ?? trimmed(metadata.author) ?? readAuthor(header)

  const warnings: LicenceWarning[] = []
  if (license === undefined) {
    const message = 'No licence was stated or found in the code: check you may use it before publishing.'
    warnings.push({ code: 'license_unknown', message })
  } else if (isNonCommercial(license)) {
    const message = `${license}: not for commercial use without the author's permission.`
    warnings.push({ code: 'license_noncommercial', message })
  }
  const notice = own
    ? undefined
    : comments.find((comment) => !isHeader(comment) && readLicence(comment.text) !== undefined)
  if (notice) {
    const message = `A ${readLicence(notice.text)} notice inside the code covers the part it heads, not the whole shader, which is recorded as ${license ?? 'unknown'}. State the licence if the author gave one.`
    warnings.push({ code: 'license_in_snippet', message, line: notice.line })
  }
  return { license: license ?? 'Unknown', ...(author && { author }), warnings }
}

export function isNonCommercial(license: string): boolean {
  return /\bNC\b|\bNon-?Commercial\b/i.test(license)
}

function readLicence(comment: string): string | undefined {
  const named = /SPDX-License-Identifier:\s*([\w.+-]+)/.exec(comment)?.[1]
  if (named) return named
  if (/\bcreative commons\b|\bCC[- ]BY\b/i.test(comment)) return creativeCommons(comment)
  const known = KNOWN_LICENCES.find(([pattern]) => pattern.test(comment))
  if (known) return known[1]
  return trimmed(/\blicen[cs]e\s*[:=]\s*([^\n*]+)/i.exec(comment)?.[1])
}

function creativeCommons(comment: string): string {
  // `Creative Commons Attribution-NonCommercial-ShareAlike 3.0` gives `CC BY-NC-SA 3.0`; without a
  // version the name ends after the terms.
  const terms = [
    /\bNC\b|non-?commercial/i.test(comment) && 'NC',
    /\bSA\b|share-?alike/i.test(comment) && 'SA',
    /\bND\b|no-?deriv/i.test(comment) && 'ND',
  ].filter((term) => term !== false)
  const version = /\b[1-4]\.0\b/.exec(comment)?.[0]
  return ['CC', ['BY', ...terms].join('-'), version].filter(Boolean).join(' ')
}

/** Line by line and with single blanks, as long runs of them would take a pattern forever. */
function readAuthor(comment: string): string | undefined {
  const lines = comment.split('\n').map((line) => line.replace(/\s+/g, ' ').trim())
  for (const pattern of AUTHOR_LINES) {
    const found = lines.map((line) => pattern.exec(line)?.[1]?.trim()).find(Boolean)
    // Cuts off what follows the name: `Some Studio - 2021` leaves `Some Studio`. A dash needs
    // blanks around it, so hyphenated names stay whole.
    if (found) return trimmed(found.split(/\s[-–—/|]\s|[(,;]|\.\s|\.$/)[0])
  }
  return undefined
}

function trimmed(text: string | undefined): string | undefined {
  return text?.trim().slice(0, MAX_LENGTH) || undefined
}
