/*
 * Lets the user review pauses or filler words found in the chosen clips and cut out those that
 * stay ticked. A request in the store opens the dialog, and each choice of reach starts a new
 * search whose findings become candidates. The candidates without the unticked ones drive both the
 * marks on the clips and the final removal. After a removal the marks go, and for filler words the
 * dialog then offers undo and redo of that step. Each filler row gets its own confidence, and only
 * once it has been near the view.
 */
import { memo, useCallback, useEffect, useMemo, useState } from 'react'
import { drawLater } from '@/base/late-views'
import { entryWhere } from '@/base/list-entries'
import { createLogger } from '@/base/logger'
import { type TextIn, translate } from '@/base/translate'
import { createTurns } from '@/base/turns'
import { useStore } from '@/base/use-store'
import { HistoryStore, nextHistoryEntry, stepEditorHistory } from '@/document/core/history'
import { watchCuts } from '@/editing/cut-notice'
import { tellRefusal } from '@/editing/refusals'
import type { SourceRange } from '@/storage/records'
import {
  type AudioConfidence,
  detectFillersInClips,
  FILLER_REMOVAL_PRESETS,
  NotSpokenEnglishError,
  scoreFillers,
} from '@/text/speech/fillers'
import { ModelUnavailableError } from '@/text/speech/ports'
import { removeFromLongSpeech, showRemovalOverlays } from '@/text/speech/removal'
import { analyzeSilenceForItems } from '@/text/speech/silence'
import { Button } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { useSeen } from '@/ui/kit/near-view'
import { formatDecimals, formatNumber, withUnit } from '@/ui/kit/number-text'
import { Progress } from '@/ui/kit/progress'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import './speech-removal-dialog.css'
import { type SpeechRemovalRequest, SpeechRemovalStore } from './speech-removal-store'

/** A stretch of a source that may go, a filler word with its text. */
interface Candidate extends SourceRange {
  mediaId: string
  text?: string
}

/**
 * An empty list of candidates means that the search ran and found nothing; a failure means that it
 * could not give an answer.
 */
type Findings =
  { candidates: Candidate[] } | { failure: 'failed' | 'noModel' | 'noTranscript' | 'notEnglish' }

type Marked = ReturnType<typeof showRemovalOverlays>

const OVERLAY_ID = 'speech-removal'
/**
 * One shared list, so that the memo of chosen candidates keeps its result while there are none. A
 * new empty array at each render would restart the overlay effect after a failed search, and as
 * that effect sets state, the dialog would render without end.
 */
const NONE: readonly Candidate[] = []
const SHORTEST_PAUSES_MS = [300, 500, 1000, 2000]

const log = createLogger('SpeechRemoval')
/**
 * Made once for the module, so that all rows wait in the same queue.
 */
const listenInTurn = createTurns()

/** Finds the pauses or filler words of the chosen clips, marks them there, and cuts them once the person has seen them. */
export function SpeechRemovalDialog() {
  const { request, close } = useStore(SpeechRemovalStore, (state) => state)
  // The review is mounted only while there is a request, so its choice, ticks and result are gone
  // once the request is.
  return request && <SpeechRemovalReview request={request} onClose={close} />
}

function SpeechRemovalReview({ request, onClose }: { request: SpeechRemovalRequest; onClose(): void }) {
  const translateText = useTranslate()
  const { kind } = request
  // A string for both kinds, as the select needs: milliseconds for pauses, the id of a preset for
  // filler words.
  const [choice, setChoice] = useState(kind === 'silence' ? '500' : 'conservative')
  const { findings, progress } = useFindings(request, choice)
  // Holds the unticked candidates, so that new findings start out fully chosen. Membership goes by
  // object identity: a new search makes new objects, and what was unticked before no longer
  // matches anything.
  const [left, setLeft] = useState<ReadonlySet<Candidate>>(new Set())
  const [isRemoving, setIsRemoving] = useState(false)
  // Null means that no removal has succeeded yet; a count of 0 already switches the dialog to its
  // final state.
  const [removedCount, setRemovedCount] = useState<number | null>(null)
  const candidates = findings && 'candidates' in findings ? findings.candidates : NONE
  const chosen = useMemo(() => candidates.filter((candidate) => !left.has(candidate)), [candidates, left])
  const isDone = removedCount !== null
  // Null takes the marks off the clips, both while there are no findings and after the cuts are
  // made.
  const marked = useOverlays(request, findings && !isDone ? chosen : null)

  const remove = async () => {
    setIsRemoving(true)
    // The watch has to begin before the cuts, and it is closed below after a refusal as well.
    const tellCuts = watchCuts(request.itemIds)
    const removal = await removeFromLongSpeech(kind, request.itemIds, rangesByMedia(chosen))
    tellRefusal(removal)
    // After a success isRemoving may stay true, because the button that it disables is no longer
    // shown.
    if (removal.ok) setRemovedCount(removal.removedRangeCount)
    else setIsRemoving(false)
    tellCuts()
  }
  // Keeps its identity between renders, so that a tick draws only its own memoized row again and
  // not the whole list.
  const toggle = useCallback((candidate: Candidate) => {
    setLeft((before) => {
      // A copy, because React skips an update that returns the same set.
      const next = new Set(before)
      // delete answers false if the candidate was not in the set, and only then is it added, which
      // makes this a toggle.
      if (!next.delete(candidate)) next.add(candidate)
      return next
    })
  }, [])
  return (
    // The marks on the clips are to be seen and played meanwhile.
    <Dialog open modal={false} onOpenChange={(open) => !open && onClose()}>
      <DialogContent
        className="quobrix-speech-removal"
        aria-modal={false}
        showCloseButton={false}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogHeading
          title={translateText(`timeline.speechRemoval.${kind}Title`)}
          description={
            isDone
              ? translateText('timeline.speechRemoval.removed', { count: removedCount })
              : describeFindings(kind, findings, marked)
          }
        />
        {!findings && kind === 'silence' && (
          <Progress value={100 * progress} aria-label={translateText('timeline.reverse.progress')} />
        )}
        {!isDone && <ReachChoice kind={kind} value={choice} onChange={setChoice} />}
        {!isDone && kind === 'fillers' && <FillerList fillers={candidates} left={left} onToggle={toggle} />}
        <DialogFooter>
          {isDone && kind === 'fillers' && <ReviewHistory />}
          <Button variant="outline" onClick={onClose}>
            {isDone ? translateText('common.close') : translateText('common.cancel')}
          </Button>
          {!isDone && (
            <Button disabled={chosen.length === 0 || isRemoving} onClick={remove}>
              {translateText('timeline.speechRemoval.remove')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

interface ReachChoiceProps {
  kind: SpeechRemovalRequest['kind']
  value: string
  onChange(value: string): void
}

function ReachChoice({ kind, value, onChange }: ReachChoiceProps) {
  const translateText = useTranslate()
  const label = translateText(`timeline.speechRemoval.${kind === 'silence' ? 'shortestPause' : 'reach'}`)
  // Values are strings and labels are readable text: 500 ms becomes the pair of '500' and a label
  // for 0.5 seconds.
  const options =
    kind === 'silence'
      ? SHORTEST_PAUSES_MS.map((ms) => [String(ms), withUnit(formatNumber(ms / 1000, 0.1), 's')] as const)
      : FILLER_REMOVAL_PRESETS.map(
          ({ id }) => [id, translateText(`timeline.speechRemoval.presets.${id}`)] as const,
        )
  return (
    <div className="quobrix-speech-removal-choice">
      <span>{label}</span>
      <CompactChoice aria-label={label} value={value} options={options} onChange={onChange} />
    </div>
  )
}

interface FillerListProps {
  fillers: readonly Candidate[]
  /** Those that stay. */
  left: ReadonlySet<Candidate>
  onToggle(filler: Candidate): void
}

function FillerList({ fillers, left, onToggle }: FillerListProps) {
  if (fillers.length === 0) return null
  return (
    <ul className="quobrix-speech-removal-words">
      {fillers.map((filler) => (
        <FillerRow
          key={`${filler.mediaId}:${filler.start}`}
          filler={filler}
          isChosen={!left.has(filler)}
          onToggle={onToggle}
        />
      ))}
    </ul>
  )
}

interface FillerRowProps {
  filler: Candidate
  isChosen: boolean
  onToggle(filler: Candidate): void
}

/** An hour of speech has hundreds: each is built, and listened to, when it comes near the view. */
const FillerRow = memo(function FillerRow({ filler, isChosen, onToggle }: FillerRowProps) {
  const translateText = useTranslate()
  // The list item is rendered at once, since it carries the ref that is watched; only its content
  // waits for isSeen.
  const [row, isSeen] = useSeen()
  const level = useConfidence(filler, isSeen)
  return (
    <li ref={row}>
      {isSeen && (
        <>
          <Checkbox checked={isChosen} aria-label={filler.text} onCheckedChange={() => onToggle(filler)} />
          <span dir="auto">{filler.text}</span>
          <span className="quobrix-confidence" data-level={level}>
            {translateText(`timeline.speechRemoval.confidence.${level}`)}
          </span>
        </>
      )}
    </li>
  )
})

/**
 * Stays at 'unknown' until the turn of this row has come and its score is in.
 */
function useConfidence(filler: Candidate, isWanted: boolean): AudioConfidence['level'] {
  const [level, setLevel] = useState<AudioConfidence['level']>('unknown')
  useEffect(() => {
    if (!isWanted) return
    let isGone = false
    void listenInTurn(async () => {
      // The turn may come long after the row has gone, and then the scoring is skipped altogether.
      if (isGone) return
      const scored = await scoreFillers({ [filler.mediaId]: [filler] })
      // One range of one medium went in, so its score is the first entry under that medium. The
      // flag is asked again because the row may have gone during the scoring.
      if (!isGone) setLevel(scored[filler.mediaId]![0]!.audioConfidence.level)
    })
    return () => {
      isGone = true
    }
  }, [filler, isWanted])
  return level
}

/** Takes back the cuts of this review alone. */
function ReviewHistory() {
  const translateText = useTranslate()
  // Read once on mount, which follows directly on the removal, and then kept, so that later edits
  // do not change which step the buttons mean.
  const [stepId] = useState(() => nextHistoryEntry('undo')?.id)
  // Undo works only while that step is on top of the stack. An edit made afterwards covers it and
  // disables the button, so the dialog cannot undo somebody's later work; redo follows the same
  // rule on its own stack.
  const canUndo = useStore(HistoryStore, ({ undoStack }) => undoStack.at(-1)?.id === stepId)
  const canRedo = useStore(HistoryStore, ({ redoStack }) => redoStack.at(-1)?.id === stepId)
  return (
    <>
      {(['undo', 'redo'] as const).map((direction) => (
        <Button
          key={direction}
          variant="ghost"
          title={translateText(`timeline.fillerRemoval.${direction}EditTitle`)}
          disabled={direction === 'undo' ? !canUndo : !canRedo}
          onClick={() => stepEditorHistory(direction)}
        >
          {translateText(`timeline.fillerRemoval.${direction}`)}
        </Button>
      ))}
    </>
  )
}

function useFindings(
  { kind, itemIds }: SpeechRemovalRequest,
  choice: string,
): { findings: Findings | null; progress: number } {
  const [findings, setFindings] = useState<Findings | null>(null)
  const [progress, setProgress] = useState(0)
  useEffect(() => {
    const stop = new AbortController()
    // Clearing the old findings puts the dialog back to searching and removes the marks of the
    // previous choice.
    setFindings(null)
    setProgress(0)
    const search =
      kind === 'silence'
        ? findPauses(itemIds, Number(choice), stop.signal, setProgress)
        : findFillers(itemIds, choice, stop.signal)
    // A search can still settle after it was stopped. Its outcome belongs to an earlier choice, so
    // both handlers drop it and the newer findings stay.
    search.then(
      (found) => !stop.signal.aborted && setFindings(found),
      (error) => {
        if (stop.signal.aborted) return
        log.warn('Nothing could be looked for in the clips', error)
        setFindings({ failure: kind === 'silence' ? 'failed' : whyNoFillers(error) })
      },
    )
    // Runs before the next search and on unmount. The clip ids are compared by identity, so a
    // request must keep its array while it is open, or the search starts over.
    return () => stop.abort()
  }, [kind, itemIds, choice])
  return { findings, progress }
}

/**
 * The missing model is looked for in the cause, as that error arrives wrapped in another. Whatever
 * is neither of the two known cases is told as a missing transcript.
 */
function whyNoFillers(error: Error): 'noModel' | 'noTranscript' | 'notEnglish' {
  if (error instanceof NotSpokenEnglishError) return 'notEnglish'
  return error.cause instanceof ModelUnavailableError ? 'noModel' : 'noTranscript'
}

async function findPauses(
  itemIds: string[],
  minSilenceMs: number,
  signal: AbortSignal,
  onProgress: (fraction: number) => void,
): Promise<Findings> {
  const found = await analyzeSilenceForItems(itemIds, { minSilenceMs }, { signal, onProgress })
  // No analyzed medium at all is a failure, whereas an analysis without pauses gives an empty list
  // and the message that nothing was found.
  if (found.analyzedMediaIds.length === 0) return { failure: 'failed' }
  return { candidates: listCandidates(found.rangesByMediaId) }
}

async function findFillers(itemIds: string[], preset: string, signal: AbortSignal): Promise<Findings> {
  // The preset must be one of the listed ids, which are the only values that ReachChoice offers
  // for filler words.
  const { settings } = entryWhere(FILLER_REMOVAL_PRESETS, ({ id }) => id === preset)
  const found = await detectFillersInClips(itemIds, settings, signal)
  // If the detection resolves in spite of the abort, this turns its outdated result into a
  // rejection.
  signal.throwIfAborted()
  return { candidates: listCandidates(found) }
}

/** Answers how many places are marked: clips of one recording may play the same ones. */
function useOverlays(
  { kind, itemIds }: SpeechRemovalRequest,
  chosen: readonly Candidate[] | null,
): Marked | null {
  const [marked, setMarked] = useState<Marked | null>(null)
  useEffect(() => {
    if (!chosen) return
    const noun = translate(`timeline.speechRemoval.${kind === 'silence' ? 'silence' : 'filler'}`)
    const mark = (ranges: Record<string, SourceRange[]>) =>
      // With the clips, when these have been cut.
      drawLater(() => showRemovalOverlays(itemIds, ranges, OVERLAY_ID, noun, 'danger'))
    // Showing the marks also yields their count and total length, which the dialog needs for its
    // description.
    setMarked(mark(rangesByMedia(chosen)))
    return () => {
      // Drawing no ranges under the same overlay id takes the earlier marks away. This happens
      // before each new set of marks and when the dialog closes.
      mark({})
      setMarked(null)
    }
  }, [kind, itemIds, chosen])
  return marked
}

function describeFindings(
  kind: SpeechRemovalRequest['kind'],
  findings: Findings | null,
  marked: Marked | null,
): string {
  const textOf = (name: TextIn<'timeline.speechRemoval'>, values?: object) =>
    translate(`timeline.speechRemoval.${name}`, { ...values })
  if (!findings) return textOf('searching')
  if ('failure' in findings) {
    const { failure } = findings
    return failure === 'noModel' ? translate('media.transcribe.modelUnavailable') : textOf(failure)
  }
  if (findings.candidates.length === 0) return textOf('nothing')
  // The findings are there one render before the overlay effect has counted the places, so the
  // text stays at searching until then.
  if (!marked) return textOf('searching')
  const { rangeCount, totalSeconds } = marked
  return textOf(`${kind}Found`, { count: rangeCount, seconds: formatDecimals(totalSeconds, 1) })
}

function listCandidates(rangesByMediaId: Record<string, Omit<Candidate, 'mediaId'>[]>): Candidate[] {
  // Two ranges under one medium and one under another become a flat list of three, each with its
  // mediaId. The spread makes new objects, which matters because the unticked set knows candidates
  // by identity.
  return Object.entries(rangesByMediaId).flatMap(([mediaId, ranges]) =>
    ranges.map((range) => ({ ...range, mediaId })),
  )
}

/**
 * Groups the flat list by medium again and leaves out the text. A medium whose candidates are all
 * unticked gets no key, not an empty list.
 */
function rangesByMedia(candidates: readonly Candidate[]): Record<string, SourceRange[]> {
  const ranges: Record<string, SourceRange[]> = {}
  for (const { mediaId, start, end } of candidates) {
    ranges[mediaId] ??= []
    ranges[mediaId].push({ start, end })
  }
  return ranges
}
