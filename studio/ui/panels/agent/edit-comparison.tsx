import { errorText } from '@/base/text-error'
import './edit-comparison.css'
import { useEffect, useState } from 'react'
import { samePngPictures } from '@/base/same-pictures'
import type { TextIn } from '@/base/translate'
import { HistoryStore } from '@/document/core/history'
import { changedItemIds, coversFrame } from '@/document/core/item-rules'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import type { EditorSnapshot, HistoryEntry } from '@/document/records'
import type { ReviewTimeline } from '@/executor/records'
import { verifyEdit } from '@/local-ai/descriptions/before-after'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'

interface EditComparisonProps {
  step: HistoryEntry
  title: string
  onClose(): void
}

interface Pictures {
  before: Blob
  after: Blob
  isSame: boolean
}

const LONG_EDGE = 640

/** What an edit did to the picture; a model on this device can put it into words. */
export default function EditComparison({ step, title, onClose }: EditComparisonProps) {
  const translate = useTranslate()
  const text = (name: TextIn<'agentPanel.comparison'>) => translate(`agentPanel.comparison.${name}`)
  const [pictures, setPictures] = useState<Pictures | null>(null)
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    const closing = new AbortController()
    const draw = async () => {
      const drawn = await drawEdit(step, closing.signal)
      const isSame = await samePngPictures(drawn.before, drawn.after)
      if (!closing.signal.aborted) setPictures({ ...drawn, isSame })
    }
    draw().catch((failure: Error) => closing.signal.aborted || setError(errorText(failure)))
    return () => closing.abort()
  }, [step])
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent className="quobrix-edit-comparison" aria-describedby={undefined}>
        <DialogHeading title={title} />
        <div>
          <Picture label={text('before')} picture={pictures?.before} />
          <Picture label={text('after')} picture={pictures?.after} />
        </div>
        {error !== null && <p role="alert">{error}</p>}
        {pictures?.isSame && <p>{text('same')}</p>}
        {pictures && !pictures.isSame && <Description {...pictures} />}
      </DialogContent>
    </Dialog>
  )
}

function Picture({ label, picture }: { label: string; picture: Blob | undefined }) {
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    if (!picture) return
    const url = URL.createObjectURL(picture)
    setAddress(url)
    return () => URL.revokeObjectURL(url)
  }, [picture])
  return (
    <figure aria-busy={!picture}>
      {address && <img src={address} alt={label} />}
      <figcaption>{label}</figcaption>
    </figure>
  )
}

function Description({ before, after }: Pictures) {
  const translate = useTranslate()
  const [asking, setAsking] = useState<AbortController | null>(null)
  const [loaded, setLoaded] = useState(0)
  const [answer, setAnswer] = useState<{ text: string; hasFailed: boolean } | null>(null)
  useEffect(() => () => asking?.abort(), [asking])
  const ask = async () => {
    const controller = new AbortController()
    setAsking(controller)
    setAnswer(null)
    try {
      const verdict = await verifyEdit(before, after, controller.signal, setLoaded)
      setAnswer({ text: verdict, hasFailed: false })
    } catch (failure) {
      if (!controller.signal.aborted) setAnswer({ text: errorText(failure as Error), hasFailed: true })
    }
    setAsking(null)
  }
  const label = translate('agentPanel.comparison.describe')
  return (
    <>
      {answer ? (
        <p role={answer.hasFailed ? 'alert' : 'status'}>{answer.text}</p>
      ) : (
        <small>{translate('agentPanel.comparison.hint')}</small>
      )}
      {asking && <Progress aria-label={label} value={100 * loaded} />}
      <DialogFooter>
        {asking ? (
          <Button variant="outline" onClick={() => asking.abort()}>
            {translate('common.cancel')}
          </Button>
        ) : (
          <Button variant="secondary" onClick={ask}>
            {label}
          </Button>
        )}
      </DialogFooter>
    </>
  )
}

/** A frame in which a step of the open timeline shows, as it was before the step and after it. */
async function drawEdit(step: HistoryEntry, signal: AbortSignal): Promise<{ before: Blob; after: Blob }> {
  const { undoStack } = HistoryStore.getState()
  const [next] = undoStack
    .slice(undoStack.indexOf(step) + 1)
    .filter((later) => later.contextKey === step.contextKey)
  const before = step.beforeSnapshot
  const after = next?.beforeSnapshot ?? captureEditorSnapshot()
  const frame = frameToCompare(before, after)
  return { before: await drawAsOf(before, frame, signal), after: await drawAsOf(after, frame, signal) }
}

/** The playhead's where something changed there, else the middle of what changed. */
function frameToCompare(before: EditorSnapshot, after: EditorSnapshot): number {
  const { currentFrame } = PlaybackStore.getState()
  const changedIds = new Set(changedItemIds(before.items, after.items))
  const changed = [...after.items, ...before.items].filter(({ id }) => changedIds.has(id))
  const isAtPlayhead = changed.some((item) => coversFrame(item, currentFrame))
  if (isAtPlayhead) return currentFrame
  const [first] = changed
  return first
    ? first.from + Math.floor(first.durationInFrames / 2)
    : Math.max(0, Math.min(currentFrame, activeTimelineEnd() - 1))
}

async function drawAsOf(
  { items, tracks, keyframes, transitions, compositions }: EditorSnapshot,
  frame: number,
  signal: AbortSignal,
): Promise<Blob> {
  const { drawSnapshotStill, visualReadSnapshot } = await import('@/executor/perception/visual-snapshot')
  const compositionById = new Map(compositions.map((composition) => [composition.id, composition]))
  const asOf = (view: ReviewTimeline) => ({ ...view, items, tracks, keyframes, transitions, compositionById })
  const snapshot = visualReadSnapshot([], asOf)
  // The timeline may have been longer then than it is now.
  const durationFrames = Math.max(snapshot.durationFrames, frame + 1)
  const still = await drawSnapshotStill({ ...snapshot, durationFrames }, frame, LONG_EDGE, signal)
  return still.convertToBlob()
}
