/*
 * Edits the ordered chain of audio effects on one clip, from adding and moving stages to setting
 * their parameters. The chain is kept on the clip, not in React state: a row gets the whole list
 * with its own index, and edits to the stages write back a complete new list. Plain parameters are
 * patched into the clip by stage id instead. The mix goes a third way, as a property of its own
 * that can carry keyframes.
 */
import {
  AUDIO_EFFECT_DEFINITIONS,
  AUDIO_EFFECT_TYPES,
  type AudioEffectParameter,
  type AudioEffectType,
  audioMixProperty,
  clampAudioEffectParams,
} from '@quobrix/agent-core/catalogue/audio-effects'
import { newId } from '@/base/ids'
import { HistoryStore } from '@/document/core/history'
import { setAudioEffects } from '@/document/core/item-commands'
import type { AudioEffectStage, TimelineItem } from '@/document/records'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { audioEffectParamLabel, audioEffectTexts } from '@/locales/catalogue-names'
import { Button } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { AddIcon } from './clip-effects'
import { PlainNumberRow } from './plain-number-row'
import { NumberRow } from './property-fields'
import { EffectRowHeader, PropertySection } from './property-rows'
import { moveListEntry } from './shape/list-entry'

/** What a clip's sound passes, from top to bottom. */
export function AudioEffectsSection({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // A clip without a chain counts as having an empty one, which also leaves the section closed at
  // first.
  const { audioEffects: stages = [] } = item
  return (
    <PropertySection title={translate('editor.inspector.audioEffects')} defaultOpen={stages.length > 0}>
      {stages.map((stage, at) => (
        <AudioEffectRow key={stage.id} item={item} stages={stages} at={at} />
      ))}
      <ButtonMenu
        button={
          <Button variant="secondary" size="xs">
            <AddIcon />
            {translate('editor.inspector.addEffect')}
          </Button>
        }
        align="start"
      >
        {AUDIO_EFFECT_TYPES.map((type) => (
          <DropdownMenuItem key={type} onSelect={() => setAudioEffects(item.id, [...stages, newStage(type)])}>
            {audioEffectTexts(AUDIO_EFFECT_DEFINITIONS[type]).name}
          </DropdownMenuItem>
        ))}
      </ButtonMenu>
    </PropertySection>
  )
}

interface AudioEffectRowProps {
  item: TimelineItem
  stages: readonly AudioEffectStage[]
  at: number
}

function AudioEffectRow({ item, stages, at }: AudioEffectRowProps) {
  // Present because the parent takes the index from mapping over this same list.
  const stage = stages[at]!
  const definition = AUDIO_EFFECT_DEFINITIONS[stage.type]
  const { params } = definition
  const { name, description } = audioEffectTexts(definition)
  // A stage without the flag counts as on; only an explicit false turns it off.
  const isEnabled = stage.enabled !== false
  const defaults = clampAudioEffectParams(stage.type)
  // Replaces one stage in a copy of the list. Its id carries over, which matters because the mix
  // property and the React key are both derived from it.
  const change = (fields: Partial<AudioEffectStage>) =>
    setAudioEffects(item.id, stages.with(at, { ...stage, ...fields }))
  // Grouped in the history, so that the values and the keyframes are undone together. Without the
  // removal, keyframes of the mix would outlive the reset. Whether the stage is on stays as it
  // was.
  const reset = () =>
    HistoryStore.getState().group({ type: 'SET_AUDIO_EFFECTS' }, () => {
      change({ params: defaults })
      removeKeyframesForProperty(item.id, audioMixProperty(stage.id))
    })
  return (
    <div className="quobrix-effect" data-enabled={isEnabled || undefined}>
      <header>
        <span data-tooltip={description}>{name}</span>
        <EffectRowHeader
          effectId={stage.id}
          enabled={isEnabled}
          isDefault={params.every(({ key }) => (stage.params[key] ?? defaults[key]) === defaults[key])}
          canMoveUp={at > 0}
          canMoveDown={at < stages.length - 1}
          onMove={(_, step) => setAudioEffects(item.id, moveListEntry(stages, at, step))}
          onReset={reset}
          onToggle={() => change({ enabled: !isEnabled })}
          onRemove={() => setAudioEffects(item.id, stages.toSpliced(at, 1))}
        />
      </header>
      {params.map((param) =>
        param.key === 'mix' ? (
          <NumberRow
            key={param.key}
            itemIds={[item.id]}
            property={audioMixProperty(stage.id)}
            label={audioEffectParamLabel(param)}
            format={{ scale: 1, step: param.step, min: param.min, max: param.max }}
          />
        ) : (
          <ParameterRow key={param.key} item={item} stage={stage} param={param} />
        ),
      )}
    </div>
  )
}

interface ParameterRowProps {
  item: TimelineItem
  stage: AudioEffectStage
  param: AudioEffectParameter
}

/**
 * Shows the stored number or, where the stage lacks the key, the default. A change maps over the
 * chain of the clip being patched and alters only the stage with this id, so other stages and
 * parameters carry over. If no stage has the id any more, the value goes nowhere.
 */
function ParameterRow({ item, stage, param }: ParameterRowProps) {
  const { key, unit, min, max, step, defaultValue } = param
  const label = audioEffectParamLabel(param)
  return (
    <PlainNumberRow
      items={[item]}
      label={label}
      min={min}
      max={max}
      step={step}
      unit={unit || undefined}
      command="SET_AUDIO_EFFECTS"
      read={() => stage.params[key] ?? defaultValue}
      patchOf={({ audioEffects = [] }, value) => ({
        audioEffects: audioEffects.map((other) =>
          other.id === stage.id ? { ...other, params: { ...other.params, [key]: value } } : other,
        ),
      })}
    />
  )
}

/**
 * A fresh id lets one type occur twice in a chain, each with its own mix property.
 */
function newStage(type: AudioEffectType): AudioEffectStage {
  return { id: newId(), type, params: clampAudioEffectParams(type) }
}
