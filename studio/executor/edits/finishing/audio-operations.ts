/*
 * Sets sound levels, effect chains and ducking on clips as part of a finishing batch. For each
 * operation, check refuses bad input, describe words the step and apply writes through the item
 * commands. Clips and effect stages are looked up anew in each step, so apply works on what
 * earlier operations left. Ducking also has a prepare step, whose measured voices wait in a weak
 * map until apply reads them.
 */
import { AUDIO_EFFECT_DEFINITIONS, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import type { AudioStyle } from '@quobrix/agent-core/operations/audio'
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import { setAudioEffects, updateItems } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import type { AudioDucking, AudioEffectStage } from '@/document/records'
import { findClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { audibleClips, clipName, layersName, trackName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { measureVoices } from './voiced-ranges'

type SetDucking = Extract<FinishingOperation, { type: 'set_ducking' }>

const MAX_AUDIO_EFFECTS = 8

/** The voice of each source clip, measured while the batch is prepared. */
const voicesOf = new WeakMap<SetDucking, Awaited<ReturnType<typeof measureVoices>>>()

/** Every band and cut beside these has its own group of fields. */
const SOUND_FIELDS = {
  volumeDb: 'volume',
  fadeInSeconds: 'audioFadeIn',
  fadeOutSeconds: 'audioFadeOut',
  fadeInCurve: 'audioFadeInCurve',
  fadeOutCurve: 'audioFadeOutCurve',
  pitchSemitones: 'audioPitchSemitones',
  pitchCents: 'audioPitchCents',
  pan: 'audioPan',
  gainLeftDb: 'audioGainLeft',
  gainRightDb: 'audioGainRight',
} as const satisfies Record<Exclude<keyof AudioStyle, 'eq'>, keyof ItemPatch>

export const AUDIO_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_audio: {
    check({ itemIds, settings }) {
      audibleClips(itemIds)
      // Judged on the finished patch, because settings can have keys and still set nothing, as
      // with an empty eq or fields that are undefined.
      if (Object.keys(soundPatch(settings)).length === 0) refuseInvalid('Specify an audio setting.')
    },
    describe: ({ itemIds, settings }) => `Set ${Object.keys(settings).join(', ')} of ${layersName(itemIds)}`,
    apply({ itemIds, settings }) {
      const patch = soundPatch(settings)
      updateItems(audibleClips(itemIds).map(({ id }) => [id, patch]))
    },
  },
  add_audio_effect: {
    check({ itemIds, effect, params }) {
      checkEffectSettings(effect, params)
      // One full clip refuses the operation for all of them. A clip with 7 effects passes and ends
      // up with 8.
      const full = audibleClips(itemIds).find(
        ({ audioEffects = [] }) => audioEffects.length >= MAX_AUDIO_EFFECTS,
      )
      if (full) refuseInvalid(`${outsideText(full.label)} already has ${MAX_AUDIO_EFFECTS} audio effects.`)
    },
    describe: ({ itemIds, effect }) => `Add ${labelOf(effect)} to ${layersName(itemIds)}`,
    apply({ itemIds, effect: type, params }) {
      for (const { id, audioEffects = [] } of audibleClips(itemIds)) {
        // Made inside the loop so that each clip's stage has its own id. The new stage goes to the
        // end of the chain.
        const added = { id: newStageId(), type, enabled: true, params: clampAudioEffectParams(type, params) }
        setAudioEffects(id, [...audioEffects, added])
      }
    },
  },
  update_audio_effect: {
    check({ itemId, effectId, enabled, params }) {
      const { type } = stageOf(itemId, effectId)
      // An enabled of false is a valid request, hence the comparison with undefined.
      if (enabled === undefined && !params) refuseInvalid('Specify settings or an enabled state.')
      checkEffectSettings(type, params)
    },
    describe: ({ itemId, effectId }) =>
      `Change ${labelOf(stageOf(itemId, effectId).type)} of ${clipName(itemId)}`,
    apply({ itemId, effectId, enabled, params }) {
      // Given params are laid over the stored ones before clamping, so changing one setting keeps
      // the others. Without params or enabled, that part of the stage stays as it was.
      changeStage(itemId, effectId, (stage) => [
        {
          ...stage,
          ...(enabled !== undefined && { enabled }),
          ...(params && { params: clampAudioEffectParams(stage.type, { ...stage.params, ...params }) }),
        },
      ])
    },
  },
  remove_audio_effect: {
    // The lookup is made for its refusal alone; the stage is thrown away.
    check: ({ itemId, effectId }) => void stageOf(itemId, effectId),
    describe: ({ itemId, effectId }) =>
      `Remove ${labelOf(stageOf(itemId, effectId).type)} from ${clipName(itemId)}`,
    apply: ({ itemId, effectId }) => changeStage(itemId, effectId, () => []),
  },
  set_ducking: {
    check: checkDucking,
    async prepare(operation, { signal }) {
      // Nothing to measure when ducking is being removed or when signal is false; duckingOf then
      // finds no voices and writes the settings alone.
      if (!operation.settings || operation.settings.signal === false) return
      // The key is the operation object itself, so apply must be given the same object; a copy
      // would find no measurement.
      voicesOf.set(operation, await measureVoices(audibleClips(operation.itemIds), signal))
    },
    // The level is stored as a negative number and told as a positive one: -12 reads "by 12 dB".
    describe: ({ itemIds, settings }) =>
      settings
        ? `Lower ${settings.targetTrackIds.map(trackName).join(', ')} by ${-settings.duckOthersDb} dB while ${layersName(itemIds)} ${itemIds.length === 1 ? 'is' : 'are'} heard`
        : `Stop ${layersName(itemIds)} from lowering other tracks`,
    apply(operation) {
      updateItems(
        audibleClips(operation.itemIds).map(({ id, mediaId }) => [
          id,
          { audioDucking: duckingOf(operation, mediaId) },
        ]),
      )
    },
  },
}

function duckingOf(operation: SetDucking, mediaId = ''): AudioDucking | undefined {
  // An undefined value in the patch is how ducking is taken off the clip.
  if (!operation.settings) return undefined
  // signal decides whether voices are measured and is kept out of the stored ducking.
  const { signal: _, ...ducking } = operation.settings
  // Voices are looked up by media id, so clips cut from the same source share one measurement.
  // Spreading undefined adds nothing.
  return { ...ducking, ...voicesOf.get(operation)?.get(mediaId) }
}

/** Of the settings given; a band or cut is written whole. */
function soundPatch({ eq, ...settings }: AudioStyle): ItemPatch {
  // Undefined settings are dropped so that they cannot blank a stored value, while 0 passes. A
  // volumeDb of -6 with an undefined pan gives just volume: -6.
  const fields = Object.entries(settings).flatMap(([name, value]) =>
    value === undefined ? [] : [[SOUND_FIELDS[name as keyof typeof SOUND_FIELDS], value]],
  )
  // Without eq the defaults leave every equalizer field out of the patch. Band fields get their
  // names by joining: band "low" with gainDb would write audioEqLowGainDb.
  const { enabled, outputGainDb, lowCut, highCut, bands = [] } = eq ?? {}
  return {
    ...Object.fromEntries(fields),
    ...(enabled !== undefined && { audioEqEnabled: enabled }),
    ...(outputGainDb !== undefined && { audioEqOutputGainDb: outputGainDb }),
    ...(lowCut && {
      audioEqLowCutEnabled: lowCut.enabled,
      audioEqLowCutFrequencyHz: lowCut.frequencyHz,
      audioEqLowCutSlopeDbPerOct: lowCut.slope,
    }),
    ...(highCut && {
      audioEqHighCutEnabled: highCut.enabled,
      audioEqHighCutFrequencyHz: highCut.frequencyHz,
      audioEqHighCutSlopeDbPerOct: highCut.slope,
    }),
    ...Object.fromEntries(
      bands.flatMap(({ band, ...filter }) =>
        Object.entries(filter).map(([name, value]) => [
          `audioEq${capitalized(band)}${capitalized(name)}`,
          value,
        ]),
      ),
    ),
  }
}

function checkEffectSettings(
  type: AudioEffectStage['type'],
  given: Readonly<Record<string, number>> = {},
): void {
  const { label, params } = AUDIO_EFFECT_DEFINITIONS[type]
  // The first bad setting ends the check. An unknown key must be refused before its range is read,
  // as there is no spec to read it from.
  for (const [key, value] of Object.entries(given)) {
    const spec = params.find((candidate) => candidate.key === key)
    if (!spec) {
      refuseInvalid(`${label} has no ${key} setting. It has ${params.map((param) => param.key).join(', ')}.`)
    }
    // Both limits are allowed. NaN fails the comparisons and is refused.
    if (value >= spec.min && value <= spec.max) continue
    refuseInvalid(`${key} of ${label} must be between ${spec.min} and ${spec.max}.`)
  }
}

function checkDucking({ itemIds, settings }: SetDucking): void {
  audibleClips(itemIds)
  // Returns before the test for compositions, so ducking can be removed from a clip that could not
  // be given it.
  if (!settings) return
  if (findClips(itemIds).some(({ type }) => type === 'composition')) {
    refuseInvalid('Only audio and video clips lower other tracks. Choose the clips that hold the voice.')
  }
  const { tracks } = ItemsStore.getState()
  // A group track counts as unknown here, because a target has to be a track of its own.
  const unknown = settings.targetTrackIds.find(
    (id) => !tracks.some((track) => track.id === id && !track.isGroup),
  )
  if (unknown) refuseInvalid(`Track ${unknown} no longer exists. Read the tracks again.`)
}

function stageOf(itemId: string, effectId: string): AudioEffectStage {
  const stage = firstOf(audibleClips([itemId])).audioEffects?.find(({ id }) => id === effectId)
  return (
    stage ??
    refuseInvalid(`${clipName(itemId)} has no such audio effect. Read inspect_finishing for its effect IDs.`)
  )
}

function changeStage(
  itemId: string,
  effectId: string,
  change: (stage: AudioEffectStage) => AudioEffectStage[],
): void {
  const { id, audioEffects = [] } = firstOf(audibleClips([itemId]))
  // The returned list takes the place of the stage: one entry changes it, an empty list removes
  // it. The other stages keep their order.
  setAudioEffects(
    id,
    audioEffects.flatMap((stage) => (stage.id === effectId ? change(stage) : stage)),
  )
}

function newStageId(): string {
  // The first eight hex digits of a random UUID; ids are not compared with those already in the
  // chain.
  return `ae-${crypto.randomUUID().slice(0, 8)}`
}

function labelOf(type: AudioEffectStage['type']): string {
  return AUDIO_EFFECT_DEFINITIONS[type].label
}

function capitalized(name: string): string {
  return name.charAt(0).toUpperCase() + name.slice(1)
}
