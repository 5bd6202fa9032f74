import type { CaptionEmphasis, CaptionWordStyle, CaptionWordStyles } from '@/document/records'
import { readCaptionWordStyle } from '@/document/records/captions'

/** Spoken, being spoken or still to come. */
export type WordMoment = 'past' | 'active' | 'future'

const WORD_ROLES = [
  ...(['default', 'past', 'active', 'future', 'emphasis', 'secondary', 'accent'] as const),
  ...(['activeEmphasis', 'activeSecondary', 'activeAccent'] as const),
]

const ROLES_OF_EMPHASIS = {
  primary: ['emphasis', 'activeEmphasis'],
  secondary: ['secondary', 'activeSecondary'],
  accent: ['accent', 'activeAccent'],
} as const satisfies Record<CaptionEmphasis, [keyof CaptionWordStyles, keyof CaptionWordStyles]>

/** Role by role, the fields of the second over those of the first. */
export function mergeCaptionWordStyles<Styles extends Partial<CaptionWordStyles>>(
  base: Styles | undefined,
  over: Partial<CaptionWordStyles> | undefined,
): Styles {
  const merged: Partial<CaptionWordStyles> = {}
  for (const role of WORD_ROLES) {
    if (base?.[role] || over?.[role]) merged[role] = layWordStyle(base?.[role], over?.[role])
  }
  return merged as Styles
}

/** How a word looks at a moment; without one, as it stands on its page throughout. */
export function styleOfCaptionWord(
  styles: CaptionWordStyles,
  moment: WordMoment | null,
  emphasis: CaptionEmphasis | undefined,
  own: CaptionWordStyle | undefined,
): CaptionWordStyle {
  const [always, whileSpoken] = emphasis ? ROLES_OF_EMPHASIS[emphasis] : []
  const layers = [
    moment ? styles[moment] : undefined,
    always && styles[always],
    moment === 'active' && whileSpoken ? styles[whileSpoken] : undefined,
    own,
  ]
  return readCaptionWordStyle(layers.reduce<CaptionWordStyle>(layWordStyle, styles.default ?? {})) ?? {}
}

/** A gradient hides the colour under it, so a colour laid over it takes its place. */
function layWordStyle(
  base: CaptionWordStyle | undefined,
  over: CaptionWordStyle | undefined,
): CaptionWordStyle {
  const merged = { ...base, ...over }
  if (over?.color && !over.fill) delete merged.fill
  return merged
}
