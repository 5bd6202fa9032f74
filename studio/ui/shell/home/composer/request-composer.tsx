/*
 * Gathers a request on home and launches it. RequestComposer holds the text, chips, run mode and
 * files, while useFolderScan holds the scanned folder; the children report their changes back.
 * submit hands everything to send from useRequestLaunch, whose isSending disables the prompt and
 * the chips meanwhile. The workflow shelves and the blueprints dialog both end in startFrom, which
 * turns the choice into a chip. SendsPreview shows the text made from the present state, before
 * anything is sent.
 */
import { errorText } from '@/base/text-error'
import './request-composer.css'
import { ArrowUp, Eye, FilePlus, FolderPlus, LoaderCircle } from 'lucide'
import { useEffect, useRef, useState } from 'react'
import { isAbortError } from '@/base/failures'
import { StudioSettingsStore } from '@/base/settings'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import type { RunMode } from '@/conversation/records'
import { CreationAgents } from '@/conversation/requests/creation-agents'
import { readAgentChoice, rememberAgentChoice } from '@/conversation/session/agent-choice'
import { runModeInfo } from '@/creation/home/blueprints'
import { writePromptChips } from '@/creation/home/prompt-chips'
import type { Blueprint, ChipKind, RequestChips } from '@/creation/records'
import {
  hasMediaFilePickerSupport,
  pickMediaFolder,
  showMediaFilePicker,
} from '@/storage/library/file-picker'
import type { FolderScan } from '@/storage/library/folder-scan'
import { canPickFolder } from '@/storage/workspace/system-picker'
import { Button, IconButton } from '@/ui/kit/button'
import { DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { RunModePicker } from '@/ui/panels/workflows/run-mode-picker'
import { WorkflowShelves } from '@/ui/panels/workflows/workflow-shelves'
import { rememberComposerPlace } from '../composer-slide'
import { useRequestLaunch } from '../use-request-launch'
import { ComposerAddMenu } from './composer-add-menu'
import { CreationAgentChooser } from './creation-agent-chooser'
import { FolderScanStatus, IntakeSummary, SelectedFiles } from './intake'
import { NoAgentNotice } from './no-agent-notice'
import { PromptBox } from './prompt-box'
import { RequestChipBar } from './request-chip-bar'
import { SeriesChooser } from './series-chooser'

interface SendsPreviewProps {
  prompt: string
  agentName?: string
  mode: RunMode
}

const BlueprintsDialog = lazyPart(
  async () => (await import('@/ui/panels/workflows/blueprints-dialog')).default,
)

const FilesIcon = createIcon(FilePlus, 'FilesIcon')
const FolderIcon = createIcon(FolderPlus, 'FolderIcon')
const PreviewIcon = createIcon(Eye, 'PreviewIcon')
const SendIcon = createIcon(ArrowUp, 'SendIcon')
const SendingIcon = createIcon(LoaderCircle, 'SendingIcon')

/**
 * Enforced by the textarea's maxLength, which counts UTF-16 code units of what is typed or pasted.
 * What writePromptChips adds for the chips is not counted.
 */
const LONGEST_PROMPT = 8_000

/** Home's way to the agent: a request in the person's words, with what it has to keep to. */
export default function RequestComposer({ onUseQuickTools }: { onUseQuickTools(): void }) {
  const translate = useTranslate()
  const agents = useStore(CreationAgents, (state) => state)
  const fullAccess = useStore(StudioSettingsStore, (state) => state.keepFullAccess)
  const [text, setText] = useState('')
  const [chips, setChips] = useState<RequestChips>({})
  const [opening, setOpening] = useState<ChipKind | null>(null)
  // The initializer function reads the remembered choice when the composer mounts, not on each
  // render.
  const [mode, setMode] = useState<RunMode>(() => readAgentChoice().runMode)
  const [files, setFiles] = useState<readonly FileSystemFileHandle[]>([])
  const folder = useFolderScan()
  const [showsPrompt, setShowsPrompt] = useState(false)
  const [isBrowsing, setIsBrowsing] = useState(false)
  const composer = useElement<HTMLDivElement>()
  const textarea = useRef<HTMLTextAreaElement>(null)
  const { isSending, error, send } = useRequestLaunch()
  // Depends on the function and not on the whole store state: a refresh that changes the state
  // would otherwise start the next one. `void` keeps the effect from returning a value, which
  // React would take for a cleanup.
  useEffect(() => void agents.refresh(), [agents.refresh])

  const hasAgent = agents.selected?.status === 'ready'
  // Chips or files alone make no request, and text of mere spaces trims to ''. A running scan
  // blocks too, since folder.found would still be null or the folder from before.
  const isReady = hasAgent && text.trim() !== '' && !isSending && !folder.scanning

  const submit = () => {
    // Enter in PromptBox calls this without regard to the send button, so the disabled button
    // alone would not stop an empty or second request.
    if (!isReady) return
    // Called ahead of send, while the composer's element is still on the page.
    rememberComposerPlace(composer.current)
    const { providerId, modelId, effort } = agents.selection
    const agent = { providers: agents.providers, providerId: providerId ?? undefined, modelId, effort }
    // The text goes out untrimmed and the chips travel beside it, not written into it. `folder` is
    // null when none was scanned.
    void send({ text, chips, runMode: mode, agent, files, folder: folder.found })
  }
  const chooseMode = (runMode: RunMode) => {
    setMode(runMode)
    // Stored at the choice and not at the sending, so it is remembered even if no request follows.
    rememberAgentChoice({ runMode })
  }
  const startFrom = ({ id, name, source }: Blueprint) => {
    // Workflow and blueprint exclude each other, so both come off before one goes on. { workflow,
    // language } with a blueprint whose source is not 'studio' becomes { language, blueprint }.
    const { workflow: _workflow, blueprint: _blueprint, ...others } = chips
    setChips({ ...others, [source === 'studio' ? 'workflow' : 'blueprint']: { id, name } })
    // The chip cannot be sent without words, so the cursor goes to where they are written.
    textarea.current?.focus()
  }
  const addFiles = async () => {
    const picked = await showMediaFilePicker({ multiple: true })
    // The updater form adds to the files of this moment, not to those of the click that opened the
    // picker. Handles are not compared, so a file picked twice is listed twice.
    setFiles((earlier) => [...earlier, ...picked])
  }

  // One alert serves both sources, and an error from sending hides one from the folder. The notice
  // about a missing agent waits until agents.loading is over. The preview is rebuilt from text,
  // chips and mode on each render, with 'plan' as the one mode that writePromptChips is told
  // about.
  return (
    <div className="quobrix-composer-area">
      <div ref={composer} className="quobrix-composer" data-testid="prompt-composer">
        <PromptBox
          value={text}
          onValueChange={setText}
          disabled={isSending}
          maxLength={LONGEST_PROMPT}
          textareaRef={textarea}
          submit={submit}
        />
        <RequestChipBar
          chips={chips}
          disabled={isSending}
          opening={opening}
          onOpeningChange={setOpening}
          onChange={setChips}
        />
        <SelectedFiles
          files={files}
          disabled={isSending}
          onRemove={(index) => setFiles(files.filter((_, other) => other !== index))}
        />
        {folder.scanning && <FolderScanStatus controller={folder.scanning} />}
        {folder.found && <IntakeSummary {...folder.found} disabled={isSending} onRemove={folder.clear} />}
        <footer>
          <ComposerAddMenu chips={chips} disabled={isSending} onOpen={setOpening}>
            <SeriesChooser onChoose={(series) => setChips({ ...chips, ...series })} />
            {hasMediaFilePickerSupport() && (
              <DropdownMenuItem onSelect={addFiles}>
                <FilesIcon />
                {translate('composer.attach')}
              </DropdownMenuItem>
            )}
            {folder.canPick && (
              <DropdownMenuItem onSelect={folder.pick}>
                <FolderIcon />
                {translate('composer.attachFolder')}
              </DropdownMenuItem>
            )}
          </ComposerAddMenu>
          <RunModePicker mode={mode} fullAccess={fullAccess} disabled={isSending} onChange={chooseMode} />
          <span className="quobrix-composer-space" />
          <CreationAgentChooser disabled={isSending} />
          <IconButton
            icon={PreviewIcon}
            size="icon-sm"
            aria-pressed={showsPrompt}
            label={translate('composer.showSends')}
            onClick={() => setShowsPrompt(!showsPrompt)}
          />
          <Button
            size="icon-sm"
            className="quobrix-composer-send"
            disabled={!isReady}
            aria-label={translate('composer.send')}
            data-tooltip={translate('composer.sendTitle')}
            onClick={submit}
          >
            {isSending ? <SendingIcon className="quobrix-spinning" /> : <SendIcon />}
          </Button>
        </footer>
      </div>
      {(error ?? folder.error) && <p role="alert">{error ?? folder.error}</p>}
      {showsPrompt && (
        <SendsPreview
          prompt={writePromptChips(text, chips, mode === 'plan')}
          agentName={agents.selected?.label}
          mode={mode}
        />
      )}
      {!hasAgent && !agents.loading && <NoAgentNotice onUseQuickTools={onUseQuickTools} />}
      <WorkflowShelves
        onChoose={startFrom}
        onBrowse={() => setIsBrowsing(true)}
        compact
        disabled={isSending}
      />
      {isBrowsing && <BlueprintsDialog onChoose={startFrom} onClose={() => setIsBrowsing(false)} />}
    </div>
  )
}

/** The very text that the agent gets. */
function SendsPreview({ prompt, agentName, mode }: SendsPreviewProps) {
  // The heading names the mode only together with an agent; without one it is the general heading.
  const translate = useTranslate()
  return (
    <section className="quobrix-sends-preview" data-testid="sends-preview">
      <h3>
        {agentName
          ? translate('composer.sendsTo', { agent: agentName, mode: runModeInfo(mode).label })
          : translate('composer.sends')}
      </h3>
      <p data-testid="sends-preview-text">{prompt}</p>
    </section>
  )
}

/** A folder whose media the request may use. */
function useFolderScan() {
  const translate = useTranslate()
  // Both the sign that a scan runs and the handle to stop it, which FolderScanStatus receives.
  const [scanning, setScanning] = useState<AbortController | null>(null)
  // Replaced only by a scan that found media, so an earlier folder survives a failed, aborted or
  // empty one.
  const [found, setFound] = useState<{ name: string; scan: FolderScan } | null>(null)
  const [error, setError] = useState<string | null>(null)

  const pick = async () => {
    const controller = new AbortController()
    setError(null)
    try {
      const folder = await pickMediaFolder()
      // Set after the picker has returned: an open or dismissed picker does not count as a scan
      // and does not block sending.
      setScanning(controller)
      // The import at the top brings just the type, so the scanner's code is loaded once a folder
      // has been chosen.
      const { scanImportFolder } = await import('@/storage/library/folder-scan')
      const scan = await scanImportFolder(folder, { signal: controller.signal })
      // A folder without media becomes a message instead of a result with nothing in it.
      if (scan.files.length > 0) setFound({ name: folder.name, scan })
      else setError(translate('errors.folderWithoutMedia'))
    } catch (failure) {
      // An abort ends without a message; other failures are shown through errorText.
      if (!isAbortError(failure)) setError(errorText(failure as Error))
    } finally {
      // Reached after success, failure and abort alike. A controller left here would keep isReady
      // false.
      setScanning(null)
    }
  }
  return {
    canPick: canPickFolder(),
    scanning,
    found,
    error,
    pick,
    clear: () => setFound(null),
  }
}
