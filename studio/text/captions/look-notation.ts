import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { CaptionRecipe, CaptionWordStyles } from '@/document/records'

type Look = Pick<CaptionRecipe, 'id' | 'label' | 'family' | 'description' | 'previewText' | 'lineHeight'> &
  Partial<Pick<CaptionRecipe, 'casing' | 'punctuation' | 'autoEmphasis' | 'layout' | 'background'>> & {
    /** At most so many words and lines on a page and letters on a line; the pause, in seconds, that ends it. */
    page: readonly [words: number, lines: number, letters: number, pause: number]
    /** px. */
    shadow?: readonly [x: number, y: number, blur: number, color: string]
    stroke?: readonly [width: number, color: string]
    words: WordLooks
  }

type WordStyle = CaptionWordStyles['default']

/** A new typeface comes with its weight and its size against the caption's. */
type WordLook = WordStyle & {
  font?: readonly [family: string, weight: WordStyle['fontWeight'], size?: number]
}

type WordLooks = { [Kind in keyof CaptionWordStyles]: WordLook }

/** A built-in recipe; plain words are white, letters and marks as they were spoken unless it says otherwise. */
export function captionLook({ page, shadow, stroke, words, ...look }: Look): CaptionRecipe {
  const [maxWordsPerPage, maxLinesPerPage, maxCharactersPerLine, pauseBreakSeconds] = page
  return {
    version: 1,
    casing: 'source',
    punctuation: 'source',
    ...look,
    grouping: { maxWordsPerPage, maxLinesPerPage, maxCharactersPerLine, pauseBreakSeconds },
    wordStyles: wordStyles(words),
    ...(shadow && { shadow: { offsetX: shadow[0], offsetY: shadow[1], blur: shadow[2], color: shadow[3] } }),
    ...(stroke && { stroke: { width: stroke[0], color: stroke[1] } }),
  }
}

function wordStyles(looks: WordLooks): CaptionWordStyles {
  const styles = Object.entries(looks).map(([kind, { font, ...style }]) => {
    const [fontFamily, fontWeight, fontSizeMultiplier] = font ?? []
    const color = kind === 'default' && !style.fill ? '#ffffff' : undefined
    return [kind, withoutGaps({ fontFamily, fontWeight, fontSizeMultiplier, color, ...style })]
  })
  return Object.fromEntries(styles)
}
