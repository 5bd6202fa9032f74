/*
 * Refuses font families, features and axes that a text style asks for but that the fonts cannot
 * give. Both checks return silently when nothing is wrong and otherwise end in refuseField, with a
 * pointer built on the caller's prefix. A family is looked up among the catalogue and the
 * project's embedded faces, while settings are put to each distinct family in turn.
 */
import type { TextStyle } from '@quobrix/agent-core/operations/text-styles'
import { checkFontRequest } from '@/text/fonts/catalogue'
import { refuseField } from '../refusals'
import { isFontAvailable } from './font-options'

const MAX_OFFERED = 20

export function checkFontFamily(family: string | null | undefined, pointer: string): void {
  // A null, missing or empty family asks for nothing, so it passes.
  if (!family || isFontAvailable(family)) return
  refuseField({
    code: 'missing_reference',
    pointer: `${pointer}/fontFamily`,
    message: 'Use an available font family from the font picker or import it first.',
    hint: 'list_finishing_options category fonts has them all.',
  })
}

/** Features and axes must be there in every family that shows the letters. */
export function checkFontSettings(
  families: readonly string[],
  { fontFeatures, fontAxes }: Pick<TextStyle, 'fontFeatures' | 'fontAxes'>,
  pointer: string,
): void {
  if (!fontFeatures && !fontAxes) return
  // The Set spares a repeated family its second check, and the first issue found ends the loop.
  for (const family of new Set(families)) {
    const issue = checkFontRequest(family, {
      features: fontFeatures ?? undefined,
      axes: fontAxes ?? undefined,
    })
    if (!issue) continue
    const { field, tag, offered, message } = issue
    const setting = field === 'features' ? 'fontFeatures' : 'fontAxes'
    refuseField({
      code: 'not_allowed',
      pointer: `${pointer}/${setting}/${tag}`,
      message,
      ...(offered.length > 0 && { suggestion: `Use ${offered.slice(0, MAX_OFFERED).join(', ')}.` }),
    })
  }
}
