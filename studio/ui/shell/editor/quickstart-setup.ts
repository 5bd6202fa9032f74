/*
 * Finishes in the open project what the person began on the home screen: footage is imported and
 * placed, the timeline saved, supporting files imported, the request handed to the assistant, and
 * a waiting quick tool run. continueFromHome chooses between a queued request, a setup kept in the
 * project's creation record and a lone quick tool; the first two go through runQuickstartSetup.
 * PendingRequestStore holds what the screen shows of the current try, while the creation record
 * holds what is already done, so a retry or a reloaded page skips it. A guard made for each try
 * stops it once the project or the pending request changes.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger, newOperationId } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText, newReason, reasonOf, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import type { CreationRequest, PendingAgentRequest } from '@/conversation/records'
import {
  clearPendingRequest,
  PendingRequestStore,
  queuePendingRequest,
} from '@/conversation/requests/pending-request'
import { AgentSessionStore, type EditorAgentSession } from '@/conversation/session/agent-session-store'
import { readStoredRecord, savedRequestOf } from '@/creation/home/creation-record'
import { keepSetup, keepToolAlone, restoreKeptSetup } from '@/creation/home/kept-setup'
import { pendingQuickToolOf, takePendingQuickTool } from '@/creation/home/quick-tools'
import type { CreationRecord, PendingQuickTool } from '@/creation/records'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import { saveTimeline } from '@/document/load/save-timeline'
import type { TimelineItem, TrackKind } from '@/document/records'
import { addOuterTrack } from '@/editing/clips/drop-tracks'
import { addCaptionOnboardingMedia } from '@/editing/clips/media-insertion'
import { recordHandReceipt } from '@/executor/core/hand-commands'
import { readFolderIntake, resumeFolderIntake } from '@/storage/library/folder-intake'
import { importHandle, importMediaFile } from '@/storage/library/import-media'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { openWorkspaceScope } from '@/storage/session'
import { readCreationRecord, writeCreationRecord } from '@/storage/workspace/project-files'
import { beginDraft } from '@/ui/panels/agent/draft'
import { firstChangedItem } from '../home/first-changed-item'

const PROJECT_CLOSED = reasonOf(
  'Editing setup stopped because its project was closed.',
  'errors.otherProject',
)

const log = createLogger('QuickstartSetup')

/** What home left to do for the project that is now open. */
export async function continueFromHome(projectId: string): Promise<void> {
  const { pending, phase, autoSend } = PendingRequestStore.getState()
  // Idle with autoSend on is a request that has not begun. Idle with autoSend off is how
  // sendRequest leaves one that is already handed over, so only a quick tool can be left for it.
  const isUnfinished = pending?.projectId === projectId && (phase !== 'idle' || autoSend)
  if (isUnfinished) {
    // In the other phases a try is either running or has failed and waits for the person, so a
    // second one is not started here.
    if (phase === 'idle') await runQuickstartSetup(pending)
    return
  }
  // A request of this project that was already handed over must not be resumed from the record,
  // hence null.
  const left = pending?.projectId === projectId ? null : await resumeKeptSetup(projectId)
  if (left) await runQuickstartSetup(left)
  else await runLeftQuickTool(projectId)
}

/** A reload or a closed window ended the setup of this project; a request then waits in the assistant's field. */
async function resumeKeptSetup(projectId: string): Promise<PendingAgentRequest | null> {
  const record = readStoredRecord(await readCreationRecord(projectId))
  const left = record && (await restoreKeptSetup(projectId, record, openWorkspaceScope()))
  // Reading the record and restoring the files take time. If another project was opened meanwhile,
  // queueing now would put this request in the way of that project's own.
  if (!left || CurrentProjectStore.getState().currentProject?.id !== projectId) return null
  if ('lost' in left) {
    notices.warning(translate('quickTools.filesLost'), { description: left.lost.join(', '), isLasting: true })
    // Takes the setup out of the record, so that the same warning does not come back each time the
    // project is opened.
    await keepToolAlone(projectId, null, openWorkspaceScope())
    return null
  }
  const pending = queuePendingRequest(projectId, left)
  // With autoSend off sendRequest writes a draft instead of sending. It also makes the request
  // look finished to continueFromHome, which is why the caller starts the setup from the returned
  // value.
  PendingRequestStore.setState({ autoSend: false })
  return pending
}

/**
 * Imports and places what came with a request, then sends it. Each step is written down, so that another try goes
 * on after the last one. Failures are shown.
 */
export async function runQuickstartSetup(pending: PendingAgentRequest): Promise<void> {
  const { projectId, request } = pending
  // Made before the first await, so that a project closed during any later step is noticed.
  const setup = guardSetup(pending)
  const progress = translate('quickTools.running.blank')
  PendingRequestStore.setState({ phase: 'preparing', progress, error: null })
  try {
    const { guard } = setup
    guard.assertCurrent()
    // The setup is noted in the record before anything is imported; a page lost from here on can
    // pick it up again.
    const steps = new SetupSteps(pending, guard, await keepSetup(pending, guard))
    await steps.placeFootage()
    const { assertCurrent } = guard
    // Saved before the supporting files, whose import may fail or take long, so that the placed
    // footage is already kept by then.
    await saveTimeline(projectId, {
      skipThumbnail: true,
      assertAdmission: assertCurrent,
      assertCommit: assertCurrent,
    })
    await steps.importSupportingFiles()
    // The files are done, so the record now keeps at most the quick tool. This comes before the
    // request is handed over; otherwise a reload just after that would resume the setup and hand
    // it over twice.
    await keepToolAlone(projectId, pendingQuickToolOf(projectId), guard)
    guard.assertCurrent()
    if (request) await sendRequest(request, guard)
    else clearPendingRequest()
    // The guarded work ends here. The quick tool is not tied to the pending request, which may
    // already be cleared; the call in `finally` is for tries that fail.
    setup.dispose()
    await runLeftQuickTool(projectId)
  } catch (error) {
    // The request was cleared or replaced, so the store now speaks for something else. Writing an
    // error phase would put this failure on the newer request.
    if (PendingRequestStore.getState().pending !== pending) return
    log.warn('The setup of a project stopped', projectId, error)
    const reason = reasonOf(error, 'errors.setupFailed')
    // autoSend goes off so that a retry, perhaps much later, leaves the request as a draft for the
    // person to send.
    PendingRequestStore.setState({ phase: 'error', progress: '', error: reason, autoSend: false })
  } finally {
    setup.dispose()
  }
}

/** One try of the setup. The record says how far it has come, whichever try did it. */
class SetupSteps {
  constructor(
    private readonly pending: PendingAgentRequest,
    private readonly guard: EditGuard,
    private record: CreationRecord,
  ) {}

  async placeFootage(): Promise<void> {
    const { source, request } = this.pending
    if (!source) {
      // A request without footage passes only if its quickstart is 'custom'. Without a request,
      // supporting files or a tool alone are fine.
      if (request && request.quickstart !== 'custom') throw new TextError(newReason('errors.setupFootage'))
      await this.write({})
      return
    }
    const media = await this.sourceMedia(source)
    // A page that was loaded anew may have lost them before they were saved.
    if (this.record.itemIds.length > 0 && ItemsStore.getState().items.length > 0) return
    // Items that are here while the record has no ids were not put there by a recorded step, so
    // the setup stops instead of mixing with them.
    assertEmptyTimeline()
    const blobUrl = await resolveMediaUrl(media.id)
    this.guard.assertCurrent()
    if (!blobUrl) throw new TextError(newReason('errors.notOpened'))
    // The person may have begun to edit meanwhile.
    assertEmptyTimeline()
    // No await lies between the last check and the insertion, so no edit can slip in between.
    addMissingTracks(media)
    const { width, height } = CurrentProjectStore.getState().currentProject!.metadata
    const placed = addCaptionOnboardingMedia({ media, blobUrl, canvasWidth: width, canvasHeight: height })
    await this.write({ itemIds: placed.captionClipIds })
  }

  async importSupportingFiles(): Promise<void> {
    const { projectId, supporting, intakeId } = this.pending
    if (intakeId) await this.importFolder()
    const done = this.record.supportingAssetIds.length
    // The number of ids serves as the position in the list, which works because files are imported
    // in order and each adds one id. With three files and one id, slice(1) goes on with the
    // second. After a folder import the ids are the folder's, so their number says nothing about
    // this list and it is gone through whole.
    for (const file of intakeId ? supporting : supporting.slice(done)) {
      PendingRequestStore.setState({ progress: translate('quickTools.importing', { name: file.name }) })
      const options = { guard: this.guard }
      const media = await (file instanceof File
        ? importMediaFile(file, projectId, options)
        : importHandle(file, projectId, options))
      this.guard.assertCurrent()
      MediaLibraryStore.getState().prependMediaItem(media)
      // Written after each file, so a failure at the third file keeps the first two.
      await this.write({ supportingAssetIds: [...this.record.supportingAssetIds, media.id] })
    }
  }

  private async sourceMedia(source: FileSystemFileHandle): Promise<MediaMetadata> {
    const { sourceAssetId } = this.record
    // An id whose media is no longer in the library does not count, and the source is imported
    // again.
    const known = sourceAssetId && MediaLibraryStore.getState().mediaById[sourceAssetId]
    if (known) return known
    const media = await importHandle(source, this.pending.projectId, { guard: this.guard })
    this.guard.assertCurrent()
    MediaLibraryStore.getState().prependMediaItem(media)
    // Noted before placing, so a try that fails on the timeline check does not import the same
    // source again.
    await this.write({ sourceAssetId: media.id })
    return media
  }

  private async importFolder(): Promise<void> {
    const { projectId } = this.pending
    const kept = await readFolderIntake(projectId)
    const intake =
      kept?.phase === 'complete'
        ? kept
        : await resumeFolderIntake(projectId, new AbortController(), this.guard)
    this.guard.assertCurrent()
    // The entries give only asset ids, and nothing here puts their media into the store, so the
    // library is read again.
    await MediaLibraryStore.getState().loadMediaItems()
    // Entries that are not ready, or have no id, become an empty array, which flatMap drops. Ready
    // 'a', failed, ready 'a' gives ['a', 'a'], and the Set below makes it ['a'].
    const ready = intake.entries.flatMap(({ status, assetId }) => (status === 'ready' && assetId) || [])
    await this.write({ supportingAssetIds: [...new Set(ready)] })
    // Thrown only after the ready ids are written, so a partly failed folder still leaves its good
    // files on record.
    if (intake.entries.some(({ status }) => status === 'failed')) {
      throw new TextError(newReason('errors.someNotImported'))
    }
  }

  private async write(changes: Partial<CreationRecord>): Promise<void> {
    // The copy held here changes first, so later steps read the new values without going back to
    // the file. Changes replace whole fields, so a caller that adds to a list has to pass the old
    // entries too.
    this.record = { ...this.record, ...changes }
    await writeCreationRecord(this.pending.projectId, this.record, this.guard)
  }
}

/** Ends with the account, the workspace, the project, and when another request takes this one's place. */
function guardSetup(pending: PendingAgentRequest): { guard: EditGuard; dispose(): void } {
  const { projectId, scope } = pending
  const controller = new AbortController()
  // The request is compared by identity: queueing another one for the same project ends this try
  // as well.
  const isCurrent = () =>
    CurrentProjectStore.getState().currentProject?.id === projectId &&
    PendingRequestStore.getState().pending === pending
  // Runs on every change of either store. Aborting twice does no harm, as a controller keeps its
  // first reason.
  const follow = () => {
    if (!isCurrent()) controller.abort(new TextError(PROJECT_CLOSED))
  }
  const removals = [CurrentProjectStore.subscribe(follow), PendingRequestStore.subscribe(follow)]
  // The combined signal takes the reason of whichever source aborts first, and that is what
  // throwIfAborted throws.
  const signal = AbortSignal.any([controller.signal, scope.signal, scope.account.signal])
  return {
    guard: {
      signal,
      assertCurrent() {
        signal.throwIfAborted()
        scope.assertCurrent()
        // A subscription reports only changes, so a project that was already closed when the guard
        // was made is caught here and not by `follow`.
        if (!isCurrent()) throw new TextError(PROJECT_CLOSED)
      },
    },
    dispose() {
      for (const remove of removals) remove()
    },
  }
}

function assertEmptyTimeline(): void {
  if (ItemsStore.getState().items.length > 0) throw new TextError(newReason('errors.setupTimeline'))
}

/** A new project has none. A video's sound takes one of its own. */
function addMissingTracks({ mimeType, audioCodec }: MediaMetadata): void {
  const isVideo = mimeType.startsWith('video/')
  // A WAV file gives ['audio'], a video with an audio codec ['video', 'audio'], and a silent video
  // ['video'].
  const kinds: TrackKind[] = !isVideo ? ['audio'] : audioCodec ? ['video', 'audio'] : ['video']
  for (const kind of kinds) {
    // Read anew in each round, because setTracks has replaced the list after a track was added. A
    // locked track does not count as present.
    const { tracks, setTracks } = ItemsStore.getState()
    if (!tracks.some((track) => track.kind === kind && !track.locked)) {
      setTracks(addOuterTrack(tracks, kind).tracks)
    }
  }
}

/** After a try that failed the person sends it: it waits in the assistant's field. */
async function sendRequest(request: CreationRequest, guard: EditGuard): Promise<void> {
  const { conversation } = await liveSession(guard.signal)
  // Read after the wait for the session, which may be long, so that the present value decides.
  const { autoSend } = PendingRequestStore.getState()
  if (autoSend) {
    const { restoreAgentRequest } = await import('@/conversation/session/open-session')
    restoreAgentRequest(conversation, savedRequestOf(request))
  } else beginDraft(conversation.store, request.prompt, '\n\n')
  // The request stays in the store and only its phase changes; idle with autoSend off marks it as
  // handed over.
  PendingRequestStore.setState({ phase: 'idle', progress: '', prompt: request.prompt, autoSend: false })
}

/**
 * Waits until the assistant has a session, has failed to get one, or the signal aborts. An abort
 * wins over a session that is already there, so a closed project gets no request.
 */
function liveSession(signal: AbortSignal): Promise<EditorAgentSession> {
  return new Promise((resolve, reject) => {
    const settle = () => {
      const { session, error } = AgentSessionStore.getState()
      if (signal.aborted) reject(signal.reason)
      else if (session) resolve(session)
      else if (error) reject(new TextError(error))
      else return
      unsubscribe()
    }
    const unsubscribe = AgentSessionStore.subscribe(settle)
    signal.addEventListener('abort', settle)
    // Covers what is already settled, since neither the store nor an aborted signal reports the
    // past. It has to come last, because `settle` uses `unsubscribe`.
    settle()
  })
}

async function runLeftQuickTool(projectId: string): Promise<void> {
  // Taking the tool also removes it from the waiting ones, so of two calls for the same project
  // only one runs it.
  const tool = takePendingQuickTool(projectId)
  if (!tool) return
  // A failed write is only logged, so it neither keeps the tool from running nor looks like a
  // failure of the setup.
  const forget = () =>
    keepToolAlone(projectId, null, openWorkspaceScope()).catch((error) =>
      log.warn('A quick tool is still noted as left to do', projectId, error),
    )
  // Speech that is paid for goes on as a background task, and must not be ordered twice.
  const isPaid = tool.tool === 'voiceover' || tool.tool === 'avatar'
  if (isPaid) await forget()
  await runPendingQuickTool(projectId, tool)
  // Other tools stay noted while they run, so a reload in the middle begins them anew. A run that
  // fails is forgotten too, since runPendingQuickTool catches the error.
  if (!isPaid) await forget()
}

/** Does the work of a quick tool in the open project and shows what came of it. */
async function runPendingQuickTool(projectId: string, tool: PendingQuickTool): Promise<void> {
  const event = log.startEvent('quick-tool-run', newOperationId())
  event.merge({ projectId, tool: tool.tool })
  // Taken before the work begins: the recipe gets it, and showChange later compares the timeline
  // with it.
  const before = captureEditorSnapshot()
  let steps = 0
  const work = async () => {
    const { runQuickToolRecipe } = await import('@/creation/home/quick-tool-recipes')
    await runQuickToolRecipe(tool, before, (receipt) => {
      steps += 1
      recordHandReceipt(projectId, receipt)
    })
  }
  try {
    await notices.promise(work(), {
      loading: translate(`quickTools.running.${tool.tool}`),
      success: () => translate(`quickTools.done.${tool.tool}`),
      error: (error) => translate('quickTools.stopped', { reason: reasonForPerson(error as Error) }),
    })
    event.success({ steps })
    showChange(before.items)
  } catch (error) {
    event.failure(error, { steps })
  }
}

/** A tool's refusal ends with what an agent is to do next. */
function reasonForPerson(error: Error): string {
  // The `s` flag lets the dot cross line breaks, so everything from that phrase on goes. "The
  // track is locked. Do not repeat the call yet." becomes "The track is locked."
  const message = error.message.replace(/\s*Do not repeat the call.*$/s, '')
  return errorText({ ...reasonOf(error), message })
}

function showChange(before: readonly TimelineItem[]): void {
  const { items, itemById } = ItemsStore.getState()
  const changed = firstChangedItem(before, items)
  // The changed item may be one that is gone from the timeline, which leaves nothing to select or
  // move the playhead to.
  if (!changed || !itemById.has(changed.id)) return
  SelectionStore.getState().selectItems([changed.id])
  PlaybackStore.getState().setCurrentFrame(changed.from)
}
