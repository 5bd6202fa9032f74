/*
 * Carries out the quick tool that waits for a project, as a run of editor commands built from one
 * snapshot of the timeline. A generator chooses the commands by tool and yields the receipt of
 * each, and the runner hands every receipt on before it asks for the next. Clips, playhead and
 * frame rate come from the snapshot taken beforehand, so a later step doesn't see what an earlier
 * one changed. Tools that make a sound and then place it pass the asset from one command to the
 * next through the receipt.
 */
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { newId } from '@/base/ids'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { newReason, TextError } from '@/base/text-error'
import type { EditorSnapshot, TimelineItem } from '@/document/records'
import { runHandCommand } from '@/executor/core/hand-commands'
import type { PendingQuickTool } from '../records'

/** Runs the steps of a tool one after the other; the first that is refused ends it with the reason. */
export async function runQuickToolRecipe(
  pending: PendingQuickTool,
  before: EditorSnapshot,
  onStep: (receipt: ToolReceipt) => void,
): Promise<void> {
  // The generator is pulled, so the next command starts only after `onStep` has returned. A
  // command that throws rejects this promise, and no later step runs.
  for await (const receipt of stepsOf(pending, before)) onStep(receipt)
}

async function* stepsOf(
  pending: PendingQuickTool,
  { items, currentFrame, fps }: EditorSnapshot,
): AsyncGenerator<ToolReceipt> {
  switch (pending.tool) {
    case 'captions': {
      const { language, look } = pending
      // `yield` in an async generator awaits the promise, so the runner gets a receipt and a
      // rejected command throws here.
      yield runHandCommand('caption add', { itemIds: spokenClips(items), language, recipeId: look })
      return
    }
    case 'transcribe': {
      const { language } = pending
      // One command for each clip, in the order of the snapshot. When one throws, the receipts of
      // the clips before it have already been handed on.
      for (const itemId of spokenClips(items)) {
        yield runHandCommand('speech transcribe', { target: { type: 'clip', itemId }, language })
      }
      return
    }
    case 'avatar': {
      const { actor: actorId, resolution, ...speech } = pending
      yield runHandCommand('avatar make', {
        ...narrationOf(speech),
        actorId,
        resolution,
        atFrame: currentFrame,
      })
      return
    }
    case 'voiceover': {
      const made = await runHandCommand('generate voiceover', narrationOf(pending))
      // Handed on before the asset is looked up, so the receipt is reported even if `assetOf` then
      // throws.
      yield made
      const sound = { assetId: assetOf(made), atFrame: currentFrame, role: 'voice' }
      yield runHandCommand('audio place', { clips: [sound], target: { type: 'new', name: 'Voice' } })
      return
    }
    case 'music': {
      const { style, mood: energy, seconds: durationSeconds } = pending
      const made = await runHandCommand('music make', { style, energy, durationSeconds })
      yield made
      yield runHandCommand('music fit', {
        assetId: assetOf(made),
        atFrame: currentFrame,
        durationFrames: secondsToFrames(durationSeconds, fps),
      })
    }
  }
}

function narrationOf(speech: { script: string; voice: { id: string }; language: string }) {
  return { operationId: newId(), text: speech.script, voiceId: speech.voice.id, language: speech.language }
}

/** A video stands for its linked sound. */
function spokenClips(items: readonly TimelineItem[]): string[] {
  // Sound items count only when there is no video: two videos and three sounds give the two video
  // ids. With neither, the error comes before any command is run.
  const videos = items.filter(({ type }) => type === 'video')
  const clips = videos.length > 0 ? videos : items.filter(({ type }) => type === 'audio')
  if (clips.length === 0) throw new TextError(newReason('errors.noFootage'))
  return clips.map(({ id }) => id)
}

function assetOf({ data }: ToolReceipt): string {
  // Missing data, a missing asset and an empty id all end in the same error, so nothing is placed
  // without an asset.
  const { assetId } = ((data ?? {}) as { asset?: { assetId?: string } }).asset ?? {}
  if (!assetId) throw new TextError(newReason('errors.soundNotReached'))
  return assetId
}
