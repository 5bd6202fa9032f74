import type { TextItem, TextSpan } from '@/document/records'

export type PartLayout = 'single' | 'two' | 'three'

type PartsPatch = Pick<TextItem, 'text' | 'textSpans' | 'spanLayout'>

export const PART_FIELDS = {
  single: [{ name: 'text', placeholder: 'enterText', rows: 3 }],
  two: [
    { name: 'title', placeholder: 'titleText', rows: 2 },
    { name: 'subtitle', placeholder: 'subtitleText', rows: 2 },
  ],
  three: [
    { name: 'eyebrow', placeholder: 'eyebrowText', rows: 1 },
    { name: 'title', placeholder: 'titleText', rows: 2 },
    { name: 'subtitle', placeholder: 'subtitleText', rows: 2 },
  ],
} as const satisfies Record<PartLayout, readonly { name: string; placeholder: string; rows: number }[]>

const QUIET_COLOR = '#cbd5e1'
const PART_STYLE_FIELDS = [
  ...(['fontSize', 'fontFamily', 'fontWeight', 'fontStyle', 'underline', 'strikethrough'] as const),
  ...(['color', 'letterSpacing'] as const),
]

/** A text in separate lines has one part for each, any other text one. */
export function textPartsOf(item: TextItem): TextSpan[] {
  const { text, textSpans, spanLayout } = item
  if (textSpans?.length && spanLayout !== 'inline') return textSpans
  const style = PART_STYLE_FIELDS.flatMap((field) =>
    item[field] === undefined ? [] : [[field, item[field]] as const],
  )
  return [{ text, ...Object.fromEntries(style) }]
}

export function partLayoutOf(item: TextItem): PartLayout {
  const { length } = textPartsOf(item)
  if (length === 1) return 'single'
  return length === 2 ? 'two' : 'three'
}

/** The text as a title with the lines that go with it; parts that it lacks get words and a look to begin with. */
export function layOutParts(item: TextItem, layout: PartLayout): PartsPatch {
  const parts = textPartsOf(item)
  if (layout === 'single') {
    const text = parts.map((part) => part.text).join('\n')
    return { text, textSpans: undefined, spanLayout: undefined }
  }
  const slots = slotsOf(layout, item.fontSize ?? 60)
  const fitted = fitParts(parts, layout)
  const textSpans = slots.map((slot, at) => {
    const { text = '', ...style } = fitted[at] ?? {}
    return { ...slot, ...style, ...(text.trim() && { text }) }
  })
  return { text: textSpans.map((span) => span.text).join('\n'), textSpans, spanLayout: undefined }
}

/** By slot; a single text is the title, and what is too many joins the last part. */
function fitParts(parts: readonly TextSpan[], layout: PartLayout): (TextSpan | undefined)[] {
  if (layout === 'two') {
    const [first, second, third] = parts
    // Of three parts the line above the title goes first.
    return third ? [second, third] : [first, second]
  }
  if (parts.length < 3) return [undefined, ...parts]
  const rest = parts.slice(2)
  return [parts[0], parts[1], { ...rest[0]!, text: rest.map((part) => part.text).join('\n') }]
}

function slotsOf(layout: 'two' | 'three', size: number): TextSpan[] {
  const quiet = (text: string, share: number, least: number): TextSpan => ({
    text,
    fontSize: Math.max(least, Math.round(share * size)),
    fontWeight: 'medium',
    color: QUIET_COLOR,
    letterSpacing: 1,
  })
  const headline: TextSpan = { text: 'Headline' }
  if (layout === 'two') return [headline, quiet('Subtitle', 0.48, 24)]
  const eyebrow: TextSpan = { ...quiet('Tag', 0.3, 18), fontWeight: 'semibold', letterSpacing: 2 }
  return [eyebrow, headline, quiet('Subtitle', 0.42, 22)]
}
