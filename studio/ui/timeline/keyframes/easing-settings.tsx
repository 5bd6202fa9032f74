/*
 * Shows a slider and a number field for each number that shapes the current easing, and a jump
 * choice for stepped ones. The easing type decides which part of the config holds the numbers and
 * which ranges they have. Each change builds a whole new config around the changed number and
 * hands it up, live or as a commit, so nothing is stored here.
 */
import type { TextIn } from '@/base/translate'
import type { EasingConfig } from '@/document/records'
import { NumberField } from '@/ui/kit/number-field'
import { CompactChoice } from '@/ui/kit/select'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'

interface EasingSettingsProps {
  config: EasingConfig
  onLiveChange(config: EasingConfig): void
  onCommit(config: EasingConfig): void
}

/**
 * The name does double duty: it is the field within the config group and the last part of the
 * translation key. Both must exist for a new setting.
 */
type Setting = readonly [
  name: TextIn<'timeline.keyframeEditor.easingSettings'>,
  min: number,
  max: number,
  step: number,
]

const SPRING: readonly Setting[] = [
  ['tension', 0, 500, 1],
  ['friction', 0, 100, 1],
  ['mass', 0.1, 10, 0.1],
]
const OVERSHOOT: readonly Setting[] = [['overshoot', 0, 10, 0.05]]
const ELASTIC: readonly Setting[] = [
  ['amplitude', 1, 10, 0.05],
  ['period', 0.05, 2, 0.05],
]
const STEPS: readonly Setting[] = [['count', 1, 100, 1]]
const JUMPS = ['start', 'end', 'none', 'both'] as const

/** The numbers that shape an easing, if it has any. */
export function EasingSettings({ config, onLiveChange, onCommit }: EasingSettingsProps) {
  const translate = useTranslate()
  const { type, steps } = config
  // Easings without numbers give a null group, and a config may also lack the group its type calls
  // for. Nothing is rendered in either case.
  const [group, settings] = settingsOf(type)
  const values = (group && config[group]) as Record<string, number> | undefined
  if (!group || !values) return null
  // Copies the config and the group, so the current config is not mutated and the sibling fields
  // survive. Setting count to 4 on { count: 10, jump: 'end' } gives { count: 4, jump: 'end' }.
  const withValue = (name: string, value: number) => ({ ...config, [group]: { ...values, [name]: value } })
  return (
    <>
      {settings.map(([name, min, max, step]) => (
        <SliderNumberField
          key={name}
          label={translate(`timeline.keyframeEditor.easingSettings.${name}`)}
          value={values[name] ?? min}
          min={min}
          max={max}
          step={step}
          onLive={(value) => onLiveChange(withValue(name, value))}
          onCommit={(value) => onCommit(withValue(name, value))}
        />
      ))}
      {steps && (
        <div className="quobrix-easing-setting">
          <span>{translate('timeline.keyframeEditor.easingSettings.jump')}</span>
          <CompactChoice
            aria-label={translate('timeline.keyframeEditor.easingSettings.jump')}
            value={steps.jump}
            options={JUMPS.map((jump) => [jump, translate(`timeline.keyframeEditor.jump.${jump}`)])}
            onChange={(jump) => onCommit({ ...config, steps: { ...steps, jump } })}
          />
        </div>
      )}
    </>
  )
}

interface SliderNumberFieldProps {
  label: string
  value: number
  min: number
  max: number
  step: number
  onLive(value: number): void
  onCommit(value: number): void
}

/**
 * The rest object holds value, min, max and step, so the slider and the number field share the
 * same range and show the same number.
 */
function SliderNumberField({ label, onLive, onCommit, ...range }: SliderNumberFieldProps) {
  return (
    <div className="quobrix-easing-setting">
      <span>{label}</span>
      <Slider label={label} {...range} onLiveChange={onLive} onCommit={onCommit} />
      <NumberField
        label={label}
        {...range}
        onLiveChange={onLive}
        onCommit={onCommit}
        onCancel={() => onLive(range.value)}
      />
    </div>
  )
}

/**
 * Back and elastic easings are known by the end of their type, so every variant with that ending
 * shares one list and keeps its numbers under params. A type that matches no case has no settings.
 */
function settingsOf(type: EasingConfig['type']): ['spring' | 'params' | 'steps' | null, readonly Setting[]] {
  if (type === 'spring') return ['spring', SPRING]
  if (type === 'steps') return ['steps', STEPS]
  if (type.endsWith('-back')) return ['params', OVERSHOOT]
  return type.endsWith('-elastic') ? ['params', ELASTIC] : [null, []]
}
