/*
 * Draws the colour grading panel: four wheels with a level slider each, and below them a row of
 * single numbers. Everything edits one grade effect of the clip, through parameters named in
 * colorWheels. While a control is moved the values go to a preview, on release they are committed,
 * and cancelling a wheel or number drops the preview. Docked or not, a wheel has the same
 * controls; only the place of the label and number differs, and the header with its reset button
 * is there when docked.
 */
import type { TimelineItem } from '@/document/records'
import { colorWheels } from '@/effects/color/color-wheels'
import { effectParamLabel } from '@/locales/catalogue-names'
import { NumberField } from '@/ui/kit/number-field'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'
import { ColorWheel } from './color-wheel'
import {
  cancelGradePreview,
  commitGrade,
  type GradeEffect,
  previewGrade,
  useGradeEffect,
  useGradeNumber,
} from './grade-effect'
import type { WheelTint } from './wheel-geometry'
import { WheelHeader } from './wheel-header'
import './wheels-panel.css'

/** `reach` is how far the slider goes from neutral to each side; the number beside it goes on. */
const WHEELS = [
  { tint: 'shadows', level: 'lift', reach: 0.5 },
  { tint: 'midtones', level: 'gamma', reach: 1 },
  { tint: 'highlights', level: 'gain', reach: 1 },
  { tint: 'offset', level: 'offset', reach: 0.5 },
] as const

/**
 * The parameter has to exist in colorWheels.params; the exclamation mark only silences the type
 * check.
 */
const labelOf = (param: string) => effectParamLabel(colorWheels, param, colorWheels.params[param]!)

type WheelSetup = (typeof WHEELS)[number]

/** From the whole picture to its parts. */
const ADJUSTMENTS: readonly string[] = [
  'exposure',
  'temperature',
  'tint',
  'contrast',
  'pivot',
  'midDetail',
  'blackPoint',
  'whitePoint',
  'shadows',
  'highlights',
  'colorBoost',
  'saturation',
  'hue',
  'lumMix',
]

/** Colour by brightness, and what changes the picture as a whole. */
export function WheelsPanel({ item, isDocked }: { item: TimelineItem; isDocked: boolean }) {
  useTranslate()
  // Fetched once and handed down, so all controls write to the same effect.
  const grade = useGradeEffect(item, colorWheels.id)
  return (
    <div className="quobrix-wheels-panel">
      <div>
        <div className="quobrix-wheels">
          {WHEELS.map((wheel) => (
            <Wheel key={wheel.tint} grade={grade} wheel={wheel} isDocked={isDocked} />
          ))}
        </div>
        <div className="quobrix-grade-adjustments">
          {ADJUSTMENTS.map((param) => (
            <div key={param}>
              <span data-tooltip="">{labelOf(param)}</span>
              <GradeNumber grade={grade} param={param} />
            </div>
          ))}
        </div>
      </div>
    </div>
  )
}

function Wheel({ grade, wheel, isDocked }: { grade: GradeEffect; wheel: WheelSetup; isDocked: boolean }) {
  const translate = useTranslate()
  const { tint, level, reach } = wheel
  // Shadows gives shadowsHue and shadowsAmount. These are other parameters than the plain
  // `shadows` and `highlights` among the adjustments.
  const [hueParam, amountParam] = [`${tint}Hue`, `${tint}Amount`]
  const hue = useGradeNumber(grade, hueParam)
  const amount = useGradeNumber(grade, amountParam)
  const value = useGradeNumber(grade, level)
  const label = labelOf(level)
  // The default of the level is both the middle of the slider and the value a reset returns to.
  // The slider's value is clamped to its reach, as the number field may go further: with neutral 1
  // and reach 1, a value of 3.5 would show at 2 and stay 3.5 until the slider is moved.
  const neutral = Number(colorWheels.params[level]!.default)
  // Hue and amount travel together, as one move of the puck changes both.
  const valuesOf = (next: WheelTint) => ({ [hueParam]: next.hue, [amountParam]: next.amount })
  // Tint and level go back in a single commit, not one after the other.
  const reset = () => commitGrade(grade, { ...valuesOf({ hue: 0, amount: 0 }), [level]: neutral })
  // Hue is left out, because at amount 0 the puck sits in the middle whatever the hue. The wheel's
  // own reset checks this too, so that resetting a neutral wheel commits nothing.
  const isNeutral = amount === 0 && value === neutral
  return (
    <section className="quobrix-wheel" aria-label={label}>
      {isDocked && (
        <WheelHeader
          label={label}
          resetLabel={translate('editor.transitionPanel.resetParam', { label })}
          disabled={isNeutral}
          onReset={reset}
        >
          <GradeNumber grade={grade} param={level} />
        </WheelHeader>
      )}
      <ColorWheel
        label={label}
        hue={hue}
        amount={amount}
        onLiveChange={(next) => previewGrade(grade, valuesOf(next))}
        onCommit={(next) => commitGrade(grade, valuesOf(next))}
        onCancel={() => cancelGradePreview(grade)}
        onReset={() => !isNeutral && reset()}
      />
      <Slider
        label={translate('editor.colorPanel.level', { label })}
        value={Math.min(neutral + reach, Math.max(neutral - reach, value))}
        min={neutral - reach}
        max={neutral + reach}
        step={0.01}
        onLiveChange={(next) => previewGrade(grade, { [level]: next })}
        onCommit={(next) => commitGrade(grade, { [level]: next })}
      />
      {!isDocked && (
        <div className="quobrix-wheel-level">
          <span>{label}</span>
          <GradeNumber grade={grade} param={level} />
        </div>
      )}
    </section>
  )
}

/**
 * Limits, step and unit come from the parameter's definition, so the wheels and the adjustments
 * can share this one field.
 */
function GradeNumber({ grade, param }: { grade: GradeEffect; param: string }) {
  const { min, max, step, unit } = colorWheels.params[param]!
  return (
    <NumberField
      label={labelOf(param)}
      value={useGradeNumber(grade, param)}
      min={min}
      max={max}
      step={step}
      unit={unit}
      onLiveChange={(next) => previewGrade(grade, { [param]: next })}
      onCommit={(next) => commitGrade(grade, { [param]: next })}
      onCancel={() => cancelGradePreview(grade)}
    />
  )
}
