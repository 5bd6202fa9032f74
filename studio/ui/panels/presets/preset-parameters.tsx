/*
 * Three sliders set the length, strength and stagger for animations applied from now on. They read
 * from and write to the shared `PresetSettingsStore`, so the component has no state of its own and
 * a change reaches the other readers of the store at once.
 */
import { useStore } from '@/base/use-store'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'
import './preset-parameters.css'
import { type PresetSettings, PresetSettingsStore } from './preset-settings'

/** How strong and how fast the next animation is applied. */
export function PresetParameters() {
  const translate = useTranslate()
  const { durationScale, intensityScale, staggerFrames } = useStore(PresetSettingsStore, (state) => state)
  // The patch holds only the setting that moved, so the other two keep their values.
  const change = (patch: Partial<PresetSettings>) => PresetSettingsStore.setState(patch)
  // An undefined stagger means that none was chosen: the slider rests at 0 but the text is a dash.
  // Once the slider has been moved, a 0 is a real choice and reads `0f`.
  return (
    <div className="quobrix-preset-parameters">
      <h3>{translate('editor.animateStages.presetParameters')}</h3>
      <p>{translate('editor.animateStages.presetParametersHint')}</p>
      <SettingSlider
        label={translate('editor.motionGenerator.duration')}
        value={durationScale}
        text={percent(durationScale)}
        range={{ min: 0.25, max: 3, step: 0.05 }}
        onChange={(value) => change({ durationScale: value })}
      />
      <SettingSlider
        label={translate('editor.motionGenerator.intensity')}
        value={intensityScale}
        text={percent(intensityScale)}
        range={{ min: 0, max: 2, step: 0.05 }}
        onChange={(value) => change({ intensityScale: value })}
      />
      <SettingSlider
        label={translate('textMotion.stagger')}
        value={staggerFrames ?? 0}
        text={staggerFrames === undefined ? '–' : `${staggerFrames}f`}
        range={{ min: 0, max: 30, step: 1 }}
        onChange={(value) => change({ staggerFrames: Math.round(value) })}
      />
    </div>
  )
}

interface SettingSliderProps {
  label: string
  value: number
  text: string
  range: { min: number; max: number; step: number }
  onChange(value: number): void
}

/**
 * Dragging and letting go share one handler, so the store follows the slider during the drag.
 */
function SettingSlider({ label, value, text, range, onChange }: SettingSliderProps) {
  return (
    <div>
      <span>{label}</span>
      <Slider label={label} value={value} {...range} onLiveChange={onChange} onCommit={onChange} />
      <output>{text}</output>
    </div>
  )
}

/**
 * A share of 1 is 100 %. Rounding hides the inexact sums of 0.05 steps: 1.1500000000000001 reads
 * 115 %.
 */
function percent(share: number): string {
  return `${Math.round(100 * share)} %`
}
