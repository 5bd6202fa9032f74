/*
 * Builds the form for everything about transitions except their place, for one transition or
 * several at once. It compares the transitions to find what they share: look, length and pace
 * always have a row, while direction and look settings appear only if all have the same look and
 * shader. Rows never write to a store themselves; they hand changes to the live edit, and a chosen
 * look to the caller. That is why the same form works on the timeline's transitions and on a
 * draft.
 */
import { type ReactNode, useMemo, useSyncExternalStore } from 'react'
import { firstOf } from '@/base/known-entries'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import type { EasingConfig, Transition } from '@/document/records'
import { longestTransition } from '@/editing/clips/transition-commands'
import type { DraggedTransition } from '@/editing/interaction/media-drag'
import { getCustomShader, subscribeCustomShaders } from '@/gpu/shaders/custom-shaders'
import { checkTransitionEasing } from '@/gpu/transitions/transition-settings'
import { transitionParameterLabel } from '@/locales/catalogue-names'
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
import { sharedValue } from '../inspector/mixed-value'
import { NumberFieldRow, PropertyRow } from '../inspector/property-rows'
import { CustomShaderFooter } from '../inspector/shader-status-line'
import { searchLibrary } from '../library/library-entry'
import { TRANSITION_LOOK, transitionEntries } from '../library/transition-entries'
import { SavePresetButton } from '../presets/save-preset-button'
import {
  isTransitionOfProject,
  saveTransitionPreset,
  TransitionPresetStore,
} from '../presets/transition-preset-store'
import { EaseName, easeChoiceGroups } from './ease-choices'
import type { TransitionLiveEdit } from './live-edit'
import { ParameterRow } from './parameter-row'

/**
 * The same edit object reaches all rows, so a commit from one of them also ends what another had
 * shown live.
 */
interface RowProps {
  transitions: readonly Transition[]
  edit: TransitionLiveEdit
}

interface TransitionFieldsProps extends RowProps {
  onChooseLook(look: DraggedTransition): void
  /** Stands below the length. */
  children?: ReactNode
}

interface ShaderParametersProps {
  transitions: readonly Transition[]
  shaderId: string
  edit: TransitionLiveEdit
}

interface TransitionLookPickerProps {
  transitions: readonly Transition[]
  onChoose(look: DraggedTransition): void
}

/** All that transitions can be set to, but for their place; what belongs to a look shows where they share it. */
export function TransitionFields({ transitions, edit, onChooseLook, children }: TransitionFieldsProps) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  // The list must hold at least one transition; the cast only tells the compiler so, and an empty
  // list would fail at the next line.
  const [first] = transitions as readonly [Transition]
  const { shaderId, presentation } = first
  // The shader is compared too, because two transitions can have the same presentation and draw
  // with different shaders.
  const isShared = transitions.every(
    (transition) => transition.presentation === presentation && transition.shaderId === shaderId,
  )
  // Left undefined for different looks, which hides the direction and all look settings below at
  // once.
  const definition = isShared ? transitionDefinition(presentation) : undefined
  const directions = definition?.directions
  // A transition that stores no direction counts as having the first one of its look. Saving as a
  // preset needs a single transition, as a preset holds one set of values, and is not offered for
  // a look that belongs to the project.
  return (
    <>
      <PropertyRow label={translate('presets.transitionLibrary.heading')}>
        <TransitionLookPicker transitions={transitions} onChoose={onChooseLook} />
      </PropertyRow>
      <DurationRow transitions={transitions} edit={edit} />
      {children}
      {directions && (
        <ChoiceRow
          label={translate('library.direction')}
          value={sharedValue(transitions.map(({ direction }) => direction ?? firstOf(directions)))}
          options={directions.map((value) => [value, translate(`library.directions.${value}`)])}
          onChange={(direction) => edit.commit(() => ({ direction }))}
        />
      )}
      <EaseRow transitions={transitions} edit={edit} />
      {definition?.parameters?.map((parameter) => (
        <ParameterRow
          key={parameter.key}
          transitions={transitions}
          edit={edit}
          field="properties"
          parameter={{
            ...parameter,
            label: transitionParameterLabel(parameter),
            standard: parameter.defaultValue,
          }}
        />
      ))}
      {isShared && shaderId && <ShaderParameters transitions={transitions} shaderId={shaderId} edit={edit} />}
      {transitions.length === 1 && !isTransitionOfProject(presentation) && (
        <SavePresetButton
          description={translate('presets.saved.dialog.transitionDescription')}
          save={(name) => saveTransitionPreset(name, first, fps)}
        />
      )}
    </>
  )
}

function DurationRow({ transitions, edit }: RowProps) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const label = translate('editor.motionGenerator.duration')
  // The field works in seconds and the document in frames, so half a second at 30 fps is stored as
  // 15. Each transition gets the same length, whatever it had.
  const changeTo = (seconds: number) => () => ({ durationInFrames: lengthInFrames(seconds, fps) })
  // Compared as whole frames, before the division, so rounding in seconds cannot make equal
  // lengths look mixed.
  const frames = sharedValue(transitions.map(({ durationInFrames }) => durationInFrames))
  // The room depends on the clips.
  useStore(ItemsStore, (state) => state.items)
  // The limit is that of the transition with the most room: 20 and 40 frames give 40, or 1.33 s at
  // 30 fps. The lower limit is a single frame, so the length cannot reach zero here.
  const longest = Math.max(...transitions.map(longestTransition))
  return (
    <NumberFieldRow
      label={label}
      value={frames === 'mixed' ? frames : frames / fps}
      min={1 / fps}
      max={longest / fps}
      step={0.01}
      unit="s"
      onLiveChange={(seconds) => edit.show(changeTo(seconds))}
      onCommit={(seconds) => edit.commit(changeTo(seconds))}
      onCancel={edit.cancel}
    />
  )
}

/**
 * The linear curve is in none of the groups, so it has an entry of its own above them and also
 * serves when an id is not found.
 */
const STEADY: EasingConfig = { type: 'linear' }

function EaseRow({ transitions, edit }: RowProps) {
  const translate = useTranslate()
  // A string keeps its value between renders where a new array would not, so the memo below
  // recomputes only for other looks. Repeats are dropped: fade, iris and fade give 'fade iris'. No
  // look's id may contain a space.
  const looks = [...new Set(transitions.map(({ presentation }) => presentation))].join(' ')
  const groups = useMemo(() => {
    // A null answer means that the look takes the curve. All looks have to take it, since the
    // choice is set on each transition.
    const accepts = (curve: EasingConfig) =>
      looks.split(' ').every((presentation) => checkTransitionEasing(curve, presentation) === null)
    return easeChoiceGroups(accepts, translate)
  }, [looks, translate])
  // Flattened for the lookup by id; the list itself is still drawn from the groups.
  const choices = groups.flatMap((group) => group.choices)
  const label = translate('library.pace')
  // A transition without an easing of its own shows its timing instead.
  const type = sharedValue(transitions.map(({ easing, timing }) => easing?.type ?? timing))
  const choose = (id: string) => {
    // The id 'linear' has no entry among the choices and ends up at the fallback.
    const easing = choices.find((choice) => choice.id === id)?.easing ?? STEADY
    // An id without text is no choice of the person's, so it changes nothing.
    if (id) edit.commit(() => ({ easing }))
  }
  return (
    <PropertyRow label={label}>
      <Select value={type === 'mixed' ? '' : type} onValueChange={choose}>
        <CompactSelectTrigger aria-label={label} placeholder={translate('common.mixed')} />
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

/** The settings of the shader that draws the transitions. */
function ShaderParameters({ transitions, shaderId, edit }: ShaderParametersProps) {
  const translate = useTranslate()
  // Subscribing keeps the rows in step when the shader is edited or removed while the form is
  // open.
  const shader = useSyncExternalStore(subscribeCustomShaders, () => getCustomShader(shaderId))
  if (!shader) {
    return <p className="quobrix-inspector-note">{translate('editor.transitionPanel.missingShader')}</p>
  }
  // Only the first transition is named to the footer, though the rows below change all of them.
  const transitionId = transitions[0]?.id
  // Each shader parameter becomes a row under its own key, and its declared default is what the
  // row shows for a transition that stores no value.
  return (
    <>
      {transitionId && <CustomShaderFooter definition={shader} use={{ transitionId }} />}
      {Object.entries(shader.params).map(([key, spec]) => (
        <ParameterRow
          key={key}
          transitions={transitions}
          edit={edit}
          field="shaderValues"
          parameter={{ ...spec, key, standard: spec.default }}
        />
      ))}
    </>
  )
}

/** The transition presets, the person's own first, then all looks by kind. */
function TransitionLookPicker({ transitions, onChoose }: TransitionLookPickerProps) {
  const translate = useTranslate()
  const saved = useStore(TransitionPresetStore, (state) => state.presets)
  // Rebuilt only when the language or the saved presets change, so a preset saved from this form
  // appears in the list at once.
  const entries = useMemo(() => transitionEntries(translate, saved), [translate, saved])
  // The prefix must be the one the entries are built with, or a transition without a preset would
  // match no entry.
  const chosen = sharedValue(
    transitions.map(({ presetId, presentation }) => presetId ?? TRANSITION_LOOK + presentation),
  )
  // The select hands back only an id, so the entry is looked up again to get at the look it
  // carries.
  const choose = (id: string) => {
    const drag = entries.find((entry) => entry.id === id)?.drag
    if (drag && 'transition' in drag) onChoose(drag.transition)
  }
  return (
    <Select value={chosen === 'mixed' ? '' : chosen} onValueChange={choose}>
      <CompactSelectTrigger
        aria-label={translate('presets.transitionLibrary.heading')}
        placeholder={translate('common.mixed')}
      />
      <SelectContent>
        {searchLibrary('', entries).map(({ name, entries: shown }) => (
          <SelectGroup key={name}>
            <SelectLabel>{name}</SelectLabel>
            {shown.map(({ id, label }) => (
              <SelectItem key={id} value={id}>
                {label}
              </SelectItem>
            ))}
          </SelectGroup>
        ))}
      </SelectContent>
    </Select>
  )
}
