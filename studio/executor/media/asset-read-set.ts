/*
 * Takes media records from the library and watches the store, so that work on them can stop when a
 * source changes. The set's signal joins the caller's with one of its own, and assertCurrent tells
 * from the two whether the read was cancelled or went stale. Whoever opens a set must dispose it,
 * or the subscription stays. Beside this, a scene's media are collected for such a set, and assets
 * without readable sound are refused.
 */
import type { AgentScope } from '@quobrix/agent-core/records'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { CurrentProjectStore } from '@/document/core/project-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid, ToolCallError } from '../core/errors'
import type { AssetReadSet, ScriptScene } from '../records'

/** Holds assets of the open project for one read: it ends as soon as one of them changes. */
export function openAssetReadSet(
  scope: Pick<AgentScope, 'projectId'>,
  assetIds: readonly string[],
  signal: AbortSignal,
): AssetReadSet {
  const library = MediaLibraryStore.getState()
  const { currentProject } = CurrentProjectStore.getState()
  const { projectId } = scope
  // The library and the open project are separate stores, so both must be on the project of the
  // scope. During loading, an asset could look absent although it belongs to the project.
  if (library.currentProjectId !== projectId || library.isLoading || currentProject?.id !== projectId) {
    throw new ToolCallError(
      'stale',
      'Wait for this project’s media library to finish loading, then read it again.',
    )
  }
  // Repeated ids collapse, so the set can hold fewer assets than were asked for.
  const assets = [...new Set(assetIds)].map(
    (id) =>
      library.mediaById[id] ??
      refuseInvalid('An asset is not in this project. Read list_assets for its current IDs.'),
  )

  const change = new AbortController()
  const unsubscribe = MediaLibraryStore.subscribe(({ currentProjectId, isLoading, mediaById }) => {
    const isIntact = currentProjectId === projectId && !isLoading
    // An asset that has left the library reads as undefined here and counts as changed.
    if (isIntact && assets.every((asset) => isSameSource(asset, mediaById[asset.id]))) return
    // An abort is final: a source that changes back does not make the set current again.
    change.abort()
  })
  return {
    assets,
    signal: AbortSignal.any([signal, change.signal]),
    assertCurrent() {
      // The caller's stop is tested first, so a read that is both stopped and outdated reports
      // 'cancelled'.
      if (signal.aborted) throw new ToolCallError('cancelled', 'The source read was stopped.')
      if (!change.signal.aborted) return
      throw new ToolCallError('stale', 'The project assets changed during the read. Read them again.')
    },
    dispose: unsubscribe,
  }
}

/** The media that a compiled scene shows; null without any. */
export function holdSceneForScope(
  scope: AgentScope,
  scene: ScriptScene,
  signal: AbortSignal,
): AssetReadSet | null {
  const mediaIds = sceneMediaIds(scene)
  // With null no subscription was opened, so there is nothing to dispose.
  return mediaIds.length > 0 ? openAssetReadSet(scope, mediaIds, signal) : null
}

/** Refuses an asset that the sound tools can't read. */
export function checkSoundAsset({ id, fileName, mimeType, audioCodec }: MediaMetadata): void {
  // An audio type is enough by itself, while a video also needs a known audio codec.
  if (!mimeType.startsWith('audio/') && !(mimeType.startsWith('video/') && audioCodec)) {
    refuseInvalid(`${outsideText(fileName)} has no sound. Choose an audio asset or a video with sound.`)
  }
  if (MediaLibraryStore.getState().brokenMediaIds.includes(id)) {
    refuseInvalid(`${outsideText(fileName)} is missing. Relink it before reading its sound.`)
  }
}

/** Refuses media whose sound could not be read by what the library knows of them. */
export function explainUnreadSound(mediaIds: readonly string[]): void {
  const { mediaById } = MediaLibraryStore.getState()
  // Returns quietly when the library shows no cause, so the caller still needs an error of its
  // own. Ids that the library lacks are skipped.
  for (const id of mediaIds) if (mediaById[id]) checkSoundAsset(mediaById[id])
}

/**
 * Goes down through nested compositions. Media used twice are listed twice, and openAssetReadSet
 * removes the repeats.
 */
export function sceneMediaIds({ layers, compositions }: ScriptScene): string[] {
  return [
    ...layers.flatMap(({ item }) => item.mediaId ?? []),
    ...compositions.flatMap(({ scene }) => sceneMediaIds(scene)),
  ]
}

/** New labels or a new thumbnail leave the file as it is. */
function isSameSource(read: MediaMetadata, now: MediaMetadata | undefined): boolean {
  return (
    now !== undefined &&
    now.contentHash === read.contentHash &&
    now.fileSize === read.fileSize &&
    now.fileLastModified === read.fileLastModified &&
    now.storageType === read.storageType &&
    now.opfsPath === read.opfsPath
  )
}
