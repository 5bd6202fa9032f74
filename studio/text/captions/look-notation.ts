import type { CaptionRecipe, CaptionWordStyles } from '@/document/records'

type Look = Pick<CaptionRecipe, 'id' | 'label' | 'family' | 'description' | 'previewText' | 'lineHeight'> &
  Partial<Pick<CaptionRecipe, 'casing' | 'punctuation' | 'autoEmphasis' | 'layout' | 'background'>> & {
    /** At most so many words and lines on a page and letters on a line; the pause, in seconds, that ends it. */
    page: readonly [words: number, lines: number, letters: number, pause: number]
    /** px. */
    shadow?: readonly [x: number, y: number, blur: number, color: string]
    stroke?: readonly [width: number, color: string]
    words: CaptionWordStyles
  }

/** A built-in recipe; letters and marks stay as they were spoken unless it says otherwise. */
export function captionLook({ page, shadow, stroke, words, ...look }: Look): CaptionRecipe {
  const [maxWordsPerPage, maxLinesPerPage, maxCharactersPerLine, pauseBreakSeconds] = page
  return {
    version: 1,
    casing: 'source',
    punctuation: 'source',
    ...look,
    grouping: { maxWordsPerPage, maxLinesPerPage, maxCharactersPerLine, pauseBreakSeconds },
    wordStyles: words,
    ...(shadow && { shadow: { offsetX: shadow[0], offsetY: shadow[1], blur: shadow[2], color: shadow[3] } }),
    ...(stroke && { stroke: { width: stroke[0], color: stroke[1] } }),
  }
}
