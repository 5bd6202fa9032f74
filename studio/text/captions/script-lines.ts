interface ScriptLook {
  bold: boolean
  italic: boolean
  underline: boolean
  /** As in HTML; absent for that of the captions. */
  color?: string
}

interface ScriptStyle {
  isItalic: boolean
  /** As on a number pad. */
  place: number
}

const LOOK_OF_LETTER = { b: 'bold', i: 'italic', u: 'underline' } as const
const MARKUP = { bold: 'b', italic: 'i', underline: 'u' } as const
const STANDARD_STYLE: ScriptStyle = { isItalic: false, place: 2 }
/** Events have eight other fields before their text. */
const STYLE_FIELD = 2
const TEXT_FIELD = 8

/** What changes within a line; a caption has one look. */
const ANIMATIONS = /\\t\((?:[^()]|\([^()]*\))*\)/g
const OVERRIDES =
  /\\(?:an(?<place>[1-9])|a(?<oldPlace>\d+)|(?<letter>[biu])(?<on>\d+)|(?<paint>1?c)(?:&H(?<color>[\da-f]+)&?)?|(?<reset>r)[^\\]*|p(?<drawing>\d+))(?![a-z(])/gi

/** Reads the events of a script by its head, which lists the styles; the text has the markup of captions. */
export function openScript(head: string): (event: string) => string {
  const styles = readStyles(head)
  return (event) => {
    const fields = event.split(',')
    const style = styles.get((fields[STYLE_FIELD] ?? '').replace(/^\*/, '')) ?? STANDARD_STYLE
    const text = fields
      .slice(TEXT_FIELD)
      .join(',')
      .replaceAll('\\N', '\n')
      .replaceAll(/\\[nh]/g, ' ')
    return readOverrides(text, style)
  }
}

/** Puts markup in place of a script's own tags, which other subtitle files hold too. */
export function readOverrides(text: string, style = STANDARD_STYLE): string {
  const plain: ScriptLook = { bold: false, italic: style.isItalic, underline: false }
  let look = plain
  let place = style.place === STANDARD_STYLE.place ? 0 : style.place
  let isDrawing = false
  const pieces = text.split(/\{([^{}]*)\}/).map((piece, at) => {
    if (at % 2 === 0) return isDrawing ? '' : markUp(piece, look)
    for (const { groups = {} } of piece.replaceAll(ANIMATIONS, '').matchAll(OVERRIDES)) {
      const letter = groups.letter?.toLowerCase() as keyof typeof LOOK_OF_LETTER | undefined
      if (groups.place) place = Number(groups.place)
      if (groups.oldPlace) place = placeOf(Number(groups.oldPlace))
      if (letter) look = { ...look, [LOOK_OF_LETTER[letter]]: Number(groups.on) > 0 }
      if (groups.paint) look = { ...look, color: groups.color && colorOf(groups.color) }
      if (groups.reset) look = plain
      if (groups.drawing) isDrawing = Number(groups.drawing) > 0
    }
    return ''
  })
  return (place ? `{\\an${place}}` : '') + pieces.join('')
}

function markUp(text: string, { color, ...looks }: ScriptLook): string {
  if (!text.trim()) return text
  const painted = color ? `<font color="${color}">${text}</font>` : text
  return Object.entries(MARKUP).reduce(
    (inner, [look, tag]) => (looks[look as keyof typeof MARKUP] ? `<${tag}>${inner}</${tag}>` : inner),
    painted,
  )
}

/** Of a style only what sets its lines apart: the captions have a font, a weight and colours of their own. */
function readStyles(head: string): Map<string, ScriptStyle> {
  const styles = new Map<string, ScriptStyle>()
  const isOld = /^\[V4 Styles\]/im.test(head)
  let names: string[] = []
  for (const [, kind, list = ''] of head.matchAll(/^(Format|Style):(.*)$/gm)) {
    const values = list.split(',').map((value) => value.trim())
    const field = (name: string) => values[names.indexOf(name)]
    if (kind === 'Format') names = values
    else {
      const place = Number(field('Alignment')) || STANDARD_STYLE.place
      const isItalic = Number(field('Italic')) !== 0
      styles.set(field('Name') ?? '', { isItalic, place: isOld ? placeOf(place) : place })
    }
  }
  return styles
}

/** Older scripts count from 1 at the bottom, from 5 at the top and from 9 in the middle. */
function placeOf(oldPlace: number): number {
  if (oldPlace > 8) return oldPlace - 5
  return oldPlace > 4 ? oldPlace + 2 : oldPlace
}

/** Blue comes first, and zeros in front may be missing. */
function colorOf(digits: string): string {
  return digits.padStart(6, '0').replace(/.*(..)(..)(..)$/, '#$3$2$1')
}
