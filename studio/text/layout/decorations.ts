import type { TextRun } from '../records'

/** A line with text, in px below the baseline of its run. */
export interface Decoration {
  middle: number
  thickness: number
}

const THICKNESS_EM = 0.06
const UNDERLINE_EM = 0.13
const STRIKETHROUGH_EM = -0.29

export function decorationsOf({
  underline,
  strikethrough,
  fontSize,
}: Pick<TextRun, 'underline' | 'strikethrough' | 'fontSize'>): Decoration[] {
  const thickness = Math.max(1, fontSize * THICKNESS_EM)
  return [
    ...(underline ? [{ middle: fontSize * UNDERLINE_EM, thickness }] : []),
    ...(strikethrough ? [{ middle: fontSize * STRIKETHROUGH_EM, thickness }] : []),
  ]
}
