/*
 * Turns stroke widths and shadow blurs into four named grades and back; a value between two grades
 * reads as the higher one.
 */
import type { TextShadow, TextStroke } from '@/document/records'

export const GRADES = ['none', 'small', 'medium', 'large'] as const

type Grade = (typeof GRADES)[number]

const STROKE_WIDTHS: Record<Grade, number> = { none: 0, small: 1, medium: 2, large: 4 }
const SHADOW_BLURS: Record<Grade, number> = { none: 0, small: 4, medium: 9, large: 16 }

export function strokeGrade(width: number): Grade {
  return gradeOf(width, STROKE_WIDTHS)
}

export function strokeOfGrade(grade: Grade, { color }: Pick<TextStroke, 'color'>): TextStroke {
  return { width: STROKE_WIDTHS[grade], color }
}

export function shadowGrade(blur: number): Grade {
  return gradeOf(blur, SHADOW_BLURS)
}

/** The further it lies behind the letters, the softer it is. */
export function shadowOfGrade(grade: Grade, color: string): TextShadow {
  const blur = SHADOW_BLURS[grade]
  // Blurs of 4, 9 and 16 give offsets of 1, 3 and 5; no blur gives none.
  return { offsetX: 0, offsetY: blur === 0 ? 0 : Math.max(1, Math.round(blur / 3)), blur, color }
}

function gradeOf(value: number, limits: Record<Grade, number>): Grade {
  // A width of 1.5 is medium; whatever exceeds the medium limit is large.
  return GRADES.slice(0, 3).find((grade) => value <= limits[grade]) ?? 'large'
}
