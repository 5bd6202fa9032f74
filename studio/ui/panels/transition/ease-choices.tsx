/*
 * Offers the easing curves of a picker in groups and draws each curve as a small icon. The choices
 * come from crossing ten families with three directions, plus a spring that has no direction; the
 * caller's test then decides which of them stay. The icon samples the same evaluateEasing that
 * gives a curve its values, so the picture follows the real curve.
 */
import { evaluateEasing } from '@/animation/values/easing'
import type { Translate } from '@/base/translate'
import type { EasingConfig } from '@/document/records'
import './ease-choices.css'

interface EaseChoice {
  id: EasingConfig['type']
  label: string
  easing: EasingConfig
}

const FAMILIES = [
  'sine',
  'quad',
  'cubic',
  'quart',
  'quint',
  'expo',
  'circ',
  'back',
  'elastic',
  'bounce',
] as const
/**
 * These words are parts of the ids and of the translation keys, and their order is the order
 * within a group: 'in-out' with 'sine' gives 'ease-in-out-sine'.
 */
const DIRECTIONS = ['in', 'out', 'in-out'] as const

/** By family; a curve that is not accepted is not offered, nor a family without curves. */
export function easeChoiceGroups(
  accepts: (easing: EasingConfig) => boolean,
  translate: Translate,
): { label: string; choices: EaseChoice[] }[] {
  const groups = FAMILIES.map((family) => {
    const label = translate(`presets.ease.families.${family}`)
    return {
      label,
      choices: DIRECTIONS.map((direction): EaseChoice => {
        // The const assertion keeps the literal type, so the id also fits as an easing type
        // without a cast.
        const id = `ease-${direction}-${family}` as const
        const name = translate(`presets.ease.directions.${direction}`)
        return {
          id,
          label: translate('presets.ease.curve', { family: label, direction: name }),
          easing: { type: id },
        }
      }),
    }
  })
  // One text serves as both the group heading and its only choice.
  const spring = translate('presets.ease.families.spring')
  return [
    ...groups,
    {
      label: spring,
      choices: [{ id: 'spring' as const, label: spring, easing: { type: 'spring' as const } }],
    },
  ]
    .map(({ label, choices }) => ({ label, choices: choices.filter(({ easing }) => accepts(easing)) }))
    .filter(({ choices }) => choices.length > 0)
}

const CURVE_STEPS = 16

export function EaseName({ easing, label }: { easing: EasingConfig; label: string }) {
  return (
    <span className="quobrix-ease-name">
      <EaseCurveIcon easing={easing} />
      {label}
    </span>
  )
}

function EaseCurveIcon({ easing }: { easing: EasingConfig }) {
  // One point more than there are steps, so that both ends, time 0 and time 1, are drawn.
  const points = Array.from({ length: CURVE_STEPS + 1 }, (_, at) => {
    const time = at / CURVE_STEPS
    // SVG y grows downwards, so the value is subtracted: 0 lies at y 12.5 and 1 at y 3.5. The 3.5
    // units left above and below give room to curves that leave that range, such as the back
    // family.
    return `${(1 + time * 18).toFixed(1)},${(12.5 - evaluateEasing(time, easing) * 9).toFixed(1)}`
  })
  return (
    <svg width="20" height="16" viewBox="0 0 20 16" aria-hidden="true">
      <polyline
        points={points.join(' ')}
        fill="none"
        stroke="currentColor"
        strokeWidth="1.25"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
