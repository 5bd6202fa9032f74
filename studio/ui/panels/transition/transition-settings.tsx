/*
 * Lays out the settings of one transition: look, duration, direction, curve, parameters of the
 * look and of its shader, and a button that saves them as a preset. The catalogue entry for the
 * look decides which rows appear. Rows keep no copy of the values; they read the transition and
 * hand patches to the live edit, which shows a change while it is being made and commits it at the
 * end. Choosing a look is left to the caller.
 */
import { useMemo } from 'react'
import { firstOf } from '@/base/known-entries'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import type { EasingConfig, Transition } from '@/document/records'
import type { DraggedTransition } from '@/editing/interaction/media-drag'
import { checkTransitionEasing } from '@/gpu/transitions/transition-settings'
import { transitionParameterLabel } from '@/locales/catalogue-names'
import { NumberField } from '@/ui/kit/number-field'
import {
  CompactSelectTrigger,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
} from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../inspector/choice-rows'
import { PropertyRow } from '../inspector/property-rows'
import { SavePresetButton } from '../presets/save-preset-button'
import { isTransitionOfProject, saveTransitionPreset } from '../presets/transition-preset-store'
import { EaseName, easeChoiceGroups } from './ease-choices'
import type { TransitionLiveEdit } from './live-edit'
import { TransitionLookPicker } from './look-picker'
import { ParameterRow } from './parameter-row'
import { ShaderParameters } from './shader-parameters'

interface TransitionSettingsProps extends RowProps {
  /**
   * A look is not written as a patch like the other settings, so whoever renders this has to apply
   * it.
   */
  onChooseLook(look: DraggedTransition): void
}

/** All that a transition can be set to, but for its place. */
export function TransitionSettings({ transition, edit, onChooseLook }: TransitionSettingsProps) {
  const translate = useTranslate()
  // The duration is stored in frames, so saving a preset needs the frame rate as well.
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const { shaderId, presentation } = transition
  // Without a catalogue entry the direction row and the parameters of the look are simply left
  // out.
  const definition = transitionDefinition(presentation)
  return (
    <>
      <PropertyRow label={translate('presets.transitionLibrary.heading')}>
        <TransitionLookPicker transition={transition} onChoose={onChooseLook} />
      </PropertyRow>
      <DurationRow transition={transition} edit={edit} />
      {definition?.directions && (
        <ChoiceRow
          label={translate('library.direction')}
          value={transition.direction ?? firstOf(definition.directions)}
          options={definition.directions.map((value) => ({
            value,
            label: translate(`library.directions.${value}`),
          }))}
          onChange={(direction) => edit.commit({ direction })}
        />
      )}
      <EaseRow transition={transition} edit={edit} />
      <LookParameters transition={transition} edit={edit} />
      {shaderId && <ShaderParameters transition={transition} shaderId={shaderId} edit={edit} />}
      {!isTransitionOfProject(presentation) && (
        <SavePresetButton
          description={translate('presets.saved.dialog.transitionDescription')}
          save={(name) => saveTransitionPreset(name, transition, fps)}
        />
      )}
    </>
  )
}

interface RowProps {
  transition: Transition
  edit: TransitionLiveEdit
}

/**
 * Shows seconds but stores frames: at 30 frames per second, 15 frames appear as 0.5. The minimum
 * of 1 / fps is exactly one frame, so the field cannot ask for an empty transition.
 */
function DurationRow({ transition, edit }: RowProps) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const label = translate('editor.motionGenerator.duration')
  // Shared by the live change and the commit, so that what is shown during typing has the same
  // rounding as what is stored.
  const patchOf = (seconds: number) => ({ durationInFrames: lengthInFrames(seconds, fps) })
  return (
    <PropertyRow label={label}>
      <NumberField
        label={label}
        value={transition.durationInFrames / fps}
        min={1 / fps}
        step={0.01}
        unit="s"
        onLiveChange={(seconds) => edit.show(patchOf(seconds))}
        onCommit={(seconds) => edit.commit(patchOf(seconds))}
        onCancel={edit.cancel}
      />
    </PropertyRow>
  )
}

/**
 * The even pace, used both for the list's first entry and as the fallback when a chosen id is not
 * found.
 */
const STEADY: EasingConfig = { type: 'linear' }

/**
 * Lists only the curves that the current look accepts. The select is given the type of the curve
 * while its items carry choice ids, so a curve appears as chosen only where the two are equal.
 */
function EaseRow({ transition, edit }: RowProps) {
  const translate = useTranslate()
  // A transition without its own curve is treated as having one whose type is its timing.
  const { presentation, timing, easing = { type: timing } as EasingConfig } = transition
  // A null from the check means that the curve is accepted. The groups depend on the look, so they
  // are built again when it changes.
  const groups = useMemo(
    () => easeChoiceGroups((curve) => checkTransitionEasing(curve, presentation) === null, translate),
    [presentation, translate],
  )
  const choices = groups.flatMap((group) => group.choices)
  const label = translate('library.pace')
  // An id that is in none of the groups commits the steady pace, so the linear item works without
  // being part of a group.
  const choose = (id: string) =>
    edit.commit({ easing: choices.find((choice) => choice.id === id)?.easing ?? STEADY })
  return (
    <PropertyRow label={label}>
      <Select value={easing.type} onValueChange={choose}>
        <CompactSelectTrigger aria-label={label} />
        <SelectContent>
          <SelectItem value="linear">
            <EaseName easing={STEADY} label={translate('library.linear')} />
          </SelectItem>
          {groups.map((group) => (
            <SelectGroup key={group.label}>
              <SelectLabel>{group.label}</SelectLabel>
              {group.choices.map((choice) => (
                <SelectItem key={choice.id} value={choice.id}>
                  <EaseName {...choice} />
                </SelectItem>
              ))}
            </SelectGroup>
          ))}
        </SelectContent>
      </Select>
    </PropertyRow>
  )
}

/**
 * Draws one row for each parameter that the catalogue lists for the look, and nothing when the
 * look is unknown or has none.
 */
function LookParameters({ transition, edit }: RowProps) {
  const { presentation, properties = {} } = transition
  return transitionDefinition(presentation)?.parameters?.map((parameter) => {
    const { key, defaultValue } = parameter
    // The patch replaces the whole set of properties, so the other stored values must be copied
    // into it or they would be lost.
    const withValue = (value: number | string | boolean) =>
      ({ properties: { ...properties, [key]: value } }) as Partial<Transition>
    return (
      <ParameterRow
        key={key}
        parameter={{ ...parameter, label: transitionParameterLabel(parameter), standard: defaultValue }}
        stored={properties[key]}
        onShow={(value) => edit.show(withValue(value))}
        onCommit={(value) => edit.commit(withValue(value))}
        onCancel={edit.cancel}
        onReset={() => {
          // Takes the key out instead of storing the default: { maxBlockSize: 49 } becomes {}. The
          // row then gets no stored value and falls back to the standard one.
          const { [key]: _gone, ...rest } = properties
          edit.commit({ properties: rest })
        }}
      />
    )
  })
}
