/*
 * Takes what the person writes, attaches, drops or pastes, and sends it as the next message. The
 * draft in the conversation store is one string with the written words and the lines of the
 * settings; it is split for display and joined again on each change. Attachments have a store of
 * their own and are written into the message only on sending. The send button, the Enter key and
 * the consent button share one check before the controller gets the message, and the phase decides
 * whether sending, stopping or both are offered.
 */
import { ArrowUp, Paperclip, Square } from 'lucide'
import {
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useState,
} from 'react'
import { notices } from '@/base/notices'
import { toldText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { createAgentBridgeClient } from '@/conversation/session/bridge-client'
import { joinDraft, splitDraft } from '@/creation/home/prompt-chips'
import { currentMediaDragPayload, droppedMediaOf } from '@/editing/interaction/media-drag'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { RunModePicker } from '@/ui/panels/workflows/run-mode-picker'
import { writeAttached } from './attached-lines'
import { AttachmentList } from './attachment-list'
import { AttachmentStore, attachAsset, attachFiles, clearAttachments, openAttachments } from './attachments'
import { type Conversation, useConversation, useConversationState } from './conversation-context'
import { PointMenu } from './point-menu'
import { PointedChips } from './pointed-chips'
import { ProviderModelChooser } from './provider-chooser'
import { SettingChips } from './setting-chips'
import './request-box.css'

const AttachIcon = createIcon(Paperclip, 'AttachIcon')
const SendIcon = createIcon(ArrowUp, 'SendIcon')
const StopIcon = createIcon(Square, 'StopIcon')

interface RequestBoxProps {
  textareaRef: RefObject<HTMLTextAreaElement | null>
  /** Picture and timeline stand beside it. */
  pointsAtFilm: boolean
}

/** Where the next message is written, with what it brings along and points at. */
export function RequestBox({ textareaRef, pointsAtFilm }: RequestBoxProps) {
  const translate = useTranslate()
  const { store, controller, projectId } = useConversation()
  const draft = useConversationState((state) => state.draft)
  const phase = useConversationState((state) => state.phase)
  const consent = useConversationState((state) => state.consent)
  const { attachments, importing } = useStore(AttachmentStore, (state) => state)
  // What attaching had to report, shown as an alert. Null shows nothing, and a send clears it.
  const [notice, setNotice] = useState<string | null>(null)
  const { isOver, handlers } = useMediaDrop(setNotice)
  // Whatever openAttachments returns is handed to React as the cleanup, so it runs before another
  // project is opened and on unmount.
  useEffect(() => openAttachments(projectId), [projectId])

  // The textarea holds only the written part. The chip lines must be joined back on each change,
  // or typing would drop the settings from the draft.
  const { written, chipLines } = splitDraft(draft)
  const isRunning = phase !== 'idle'
  // Attachments are enough without words, while a draft of nothing but spaces is not. A running
  // request does not prevent sending; only the 'stopping' phase and an import do.
  const canSend = !importing && phase !== 'stopping' && (draft.trim() !== '' || attachments.length > 0)
  // Only the consent button passes true. The check is needed here as well as on the send button,
  // because Enter and the consent button do not go through its disabled state.
  const send = (isAgreed = false) => {
    if (!canSend) return
    sendDraft({ store, controller }, isAgreed)
    setNotice(null)
  }
  const handleKey = (event: KeyboardEvent) => {
    // Shift+Enter is left to the textarea and makes a new line. Plain Enter is swallowed even when
    // nothing can be sent, so it adds no line break to the draft.
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    send()
  }
  const [sendLabel, stopLabel] = [translate('agentPanel.send'), translate('agentPanel.stop')]
  return (
    <div
      className="quobrix-agent-request"
      data-testid="prompt-composer"
      data-drop={isOver || undefined}
      {...handlers}
    >
      {consent && (
        <div className="quobrix-agent-consent" role="alert">
          <p>{toldText(consent)}</p>
          <Button size="xs" onClick={() => send(true)}>
            {translate('agentPanel.agree')}
          </Button>
        </div>
      )}
      <PointedChips />
      <AttachmentList />
      {chipLines && <SettingChips />}
      {notice && <p role="alert">{notice}</p>}
      <textarea
        dir="auto"
        ref={textareaRef}
        rows={2}
        value={written}
        aria-label={translate('agentPanel.request')}
        placeholder={translate(isRunning ? 'agentPanel.placeholderRunning' : 'agentPanel.placeholder')}
        onChange={(event) => store.setState({ draft: joinDraft(event.currentTarget.value, chipLines) })}
        onKeyDown={handleKey}
      />
      <footer>
        <AttachButton onNotice={setNotice} />
        {pointsAtFilm && <PointMenu />}
        <ModePicker />
        <AgentChooser />
        {isRunning && (
          <IconButton
            variant="secondary"
            disabled={phase === 'stopping'}
            label={stopLabel}
            onClick={() => void controller.cancel()}
          >
            <StopIcon fill="currentColor" />
          </IconButton>
        )}
        {(!isRunning || canSend) && (
          <Button
            size="icon-xs"
            disabled={!canSend}
            aria-label={sendLabel}
            data-tooltip={sendLabel}
            onClick={() => send()}
          >
            <SendIcon />
          </Button>
        )}
      </footer>
    </div>
  )
}

/** What was not taken stays as it is. */
function sendDraft({ store, controller }: Conversation, consent: boolean): void {
  // Both stores are read at the moment of sending, not taken from the last render, so the message
  // carries the current draft and attachments.
  const message = writeAttached(store.getState().draft, AttachmentStore.getState().attachments)
  if (controller.submit(message, { consent })) clearAttachments()
}

function AttachButton({ onNotice }: { onNotice(notice: string | null): void }) {
  const translate = useTranslate()
  const label = translate('agentPanel.attach')
  return (
    <label className="quobrix-agent-attach" data-tooltip={label}>
      <AttachIcon size={14} />
      <input
        type="file"
        multiple
        accept="image/*,video/*,audio/*"
        aria-label={label}
        onChange={async ({ currentTarget }) => {
          // The files are copied into an array first, because clearing the input's value also
          // empties its FileList.
          const files = [...(currentTarget.files ?? [])]
          // The same file may be chosen again.
          currentTarget.value = ''
          onNotice(await attachFiles(files))
        }}
      />
    </label>
  )
}

function ModePicker() {
  const { controller } = useConversation()
  const mode = useConversationState((state) => state.runMode)
  const hasFullAccess = useConversationState((state) => state.approvalMode === 'full-access')
  // While a provider is being set up the mode cannot be changed.
  const isSettingUp = useConversationState((state) => state.setupProviderId !== null)
  return (
    <RunModePicker
      mode={mode}
      fullAccess={hasFullAccess}
      disabled={isSettingUp}
      onChange={(next) => controller.setRunMode(next)}
    />
  )
}

function AgentChooser() {
  const translate = useTranslate()
  const { store, controller } = useConversation()
  const state = useConversationState((conversation) => conversation)
  const setUp = async (providerId: (typeof state.providers)[number]['id']) => {
    // Looked up at the time of the call, so that the status is current. The second argument of
    // setup is true only for a provider with the status 'sign-in'; an id that is not in the list
    // gives false.
    const provider = store.getState().providers.find(({ id }) => id === providerId)
    await controller.setup(providerId, provider?.status === 'sign-in')
  }
  return (
    <ProviderModelChooser
      providers={state.providers}
      providerId={state.providerId}
      modelId={state.selectedModelId}
      effort={state.selectedReasoningEffort}
      loading={state.discovery === 'loading'}
      setupProviderId={state.setupProviderId}
      setupError={state.error}
      disabled={state.phase !== 'idle'}
      side="top"
      ariaLabel={translate('agentChooser.choose')}
      loadModels={(providerId) =>
        createAgentBridgeClient()!.models(providerId, state.selectedModelId ?? undefined)
      }
      onSetup={setUp}
      onRefresh={() => void controller.refresh(true)}
      onModelChange={(modelId, effort) => controller.selectModel(modelId, effort)}
      onProviderChange={(providerId) => controller.choose(providerId)}
    />
  )
}

/** Files from outside go into Assets first; assets of the library come as they are. */
function useMediaDrop(onNotice: (notice: string | null) => void) {
  const translate = useTranslate()
  const [isOver, setIsOver] = useState(false)
  // The result becomes the notice each time, so a null takes away an older one.
  const take = (files: readonly File[]) => void attachFiles(files).then(onNotice)

  const accept = (event: DragEvent) => {
    // While a drag is under way the browser tells only the types of its content, not the files, so
    // 'Files' is what can be tested. Media dragged inside the studio is recognised by its payload
    // instead.
    const isMedia = event.dataTransfer.types.includes('Files') || currentMediaDragPayload() !== null
    if (!isMedia) return
    // The browser permits a drop only where dragenter and dragover are cancelled. Other drags
    // return before this and keep their normal behaviour, such as text dropped into the textarea.
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setIsOver(true)
  }
  const handlers = {
    onDragEnter: accept,
    onDragOver: accept,
    onDragLeave(event: DragEvent) {
      // dragleave also fires when the pointer moves onto a child of the box, so the mark goes only
      // when the element entered lies outside. Leaving the window gives null, which contains
      // answers with false, and the mark goes too.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setIsOver(false)
    },
    onDrop(event: DragEvent) {
      // No dragleave follows a drop, so the mark has to be taken away here.
      setIsOver(false)
      const files = [...event.dataTransfer.files]
      const payload = currentMediaDragPayload()
      // Files win over a payload. With neither, the handler returns before preventDefault, and the
      // browser deals with the drop itself.
      if (files.length > 0) take(files)
      else if (payload) {
        // The library is read after the promise resolves, so its state at that time counts. Each
        // asset is tried before the results are looked at: one refusal does not hold back the
        // others, and several refusals still give one error.
        void droppedMediaOf(payload).then((dropped) => {
          const { mediaById } = MediaLibraryStore.getState()
          const areAttached = dropped.map(({ mediaId }) => attachAsset(mediaById[mediaId]))
          if (areAttached.includes(false)) notices.error(translate('agentPanel.attachErrors.refused'))
        })
      } else return
      event.preventDefault()
      event.stopPropagation()
    },
    onPaste(event: ClipboardEvent) {
      const files = [...event.clipboardData.files]
      // A clipboard without files is pasted as usual. With files, cancelling the event keeps text
      // that comes along with them out of the textarea.
      if (files.length === 0) return
      event.preventDefault()
      take(files)
    },
  }
  return { isOver, handlers }
}
