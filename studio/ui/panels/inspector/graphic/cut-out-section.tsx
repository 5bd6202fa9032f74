/*
 * Lets a person choose what counts as the subject of a video clip, cut it out or erase it, and
 * shows how far the picture work behind that choice has got. The choice lives in the clip's
 * subjectMatte: the rows read it from the item and write a whole new record through
 * setSubjectMatte, while erasing goes through eraseObject. JobLines derives a segmentation job
 * from the same item and follows its state in the vision jobs. CutOutTool is mounted only while
 * picking is on.
 */
import { useState, useSyncExternalStore } from 'react'
import { hasVisionFramework } from '@/base/desktop-bridge'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { SubjectMatte, VideoItem } from '@/document/records'
import { eraseObject, setSubjectMatte } from '@/editing/clips/subject-matte'
import { modelProblem } from '@/local-ai/models/available-models'
import { fillJobState, subscribeVisionJobs, visionJobState } from '@/local-ai/vision/vision-jobs'
import { fillOfMatte } from '@/media/frames/stored-mattes'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { PropertyRow, PropertySection } from '../property-rows'
import { VisionRetry } from '../vision-retry'
import { CutOutTool } from './cut-out-tool'

/** Separates the subject of a clip from what is around it. */
export function CutOutSection({ item }: { item: VideoItem }) {
  const translate = useTranslate()
  const matte = item.subjectMatte
  const [isPicking, setPicking] = useState(false)
  const canFindPersons = hasVisionFramework()
  // An object matte keeps the switches usable without the vision framework; a person matte, or no
  // matte at all, needs it.
  const isUsable = canFindPersons || matte?.kind === 'object'
  const textOf = (key: TextIn<'editor.layerSection.subjectMatte'>, values?: object) =>
    translate(`editor.layerSection.subjectMatte.${key}`, { ...values })
  // A kind other than person is listed only while the clip already has it, because this row cannot
  // make one: an object comes from CutOutTool.
  const kinds = ['none', 'person', ...(matte && matte.kind !== 'person' ? [matte.kind] : [])] as const
  const problem = modelProblem('segmentation', 'SAM 2.1')
  const write = (next?: SubjectMatte) => setSubjectMatte([item.id], next)
  // Person is ignored without the vision framework, and picking the clip's current object kind
  // again writes nothing.
  const chooseKind = (kind: string) => {
    if (kind === 'none') write()
    if (kind === 'person' && canFindPersons) {
      // Starts a fresh record in which only cutOut is carried over, since the point, box and time
      // of an object mean nothing for a person.
      write({ kind: 'person', ...(matte?.cutOut && { cutOut: true }) })
    }
  }
  return (
    <PropertySection title={textOf('title')} defaultOpen={matte !== undefined}>
      <ChoiceRow
        label={textOf('title')}
        value={matte?.kind ?? 'none'}
        options={kinds.map((kind) => [kind, textOf(kind)])}
        onChange={chooseKind}
      />
      <SwitchRow
        label={textOf('cutOut')}
        tooltip={textOf('cutOutHint')}
        checked={matte?.cutOut === true}
        disabled={!isUsable}
        onChange={(cutOut) => {
          // The old cutOut is taken out and put back only when true, so off is stored as a missing
          // key and not as false. Switching on with no matte yet writes { kind: 'person', cutOut:
          // true }.
          const { cutOut: _before, ...subject }: SubjectMatte = matte ?? { kind: 'person' }
          write({ ...subject, ...(cutOut && { cutOut }) })
        }}
      />
      <SwitchRow
        label={textOf('erase')}
        tooltip={textOf('eraseHint')}
        checked={matte?.erase === true}
        disabled={!isUsable || !matte}
        onChange={(isErased) => eraseObject(item.id, isErased)}
      />
      <JobLines item={item} />
      <PropertyRow label={textOf('cutOutTool')} tooltip={textOf('cutOutToolHint')}>
        <Button
          variant="secondary"
          size="xs"
          aria-pressed={isPicking}
          disabled={problem !== null}
          onClick={() => setPicking(!isPicking)}
        >
          {textOf('cutOutTool')}
        </Button>
      </PropertyRow>
      {problem && <p className="quobrix-effects-empty">{errorText(problem)}</p>}
      {isPicking && <CutOutTool item={item} onClose={() => setPicking(false)} />}
    </PropertySection>
  )
}

/** How far the work on the clip's pictures is. */
function JobLines({ item }: { item: VideoItem }) {
  const translate = useTranslate()
  const { fps } = useTimelineStore.getState()
  const job = segmentationJobFor(item, fps)
  // React compares these snapshots by identity, so visionJobState and fillJobState must return the
  // same object until the state really changes.
  const work = useSyncExternalStore(subscribeVisionJobs, () => (job ? visionJobState(job) : undefined))
  const fill = useSyncExternalStore(subscribeVisionJobs, () =>
    job && item.subjectMatte?.erase ? fillJobState(job.mediaId, job.key) : undefined,
  )
  const textOf = (key: TextIn<'editor.layerSection.subjectMatte'>, values?: object) =>
    translate(`editor.layerSection.subjectMatte.${key}`, { ...values })
  // A total of 0 is raised to 1 to avoid dividing by zero, and missing counts give 0. For example,
  // 3 of 8 gives 38.
  const percentOf = ({ done = 0, total = 1 }: { done?: number; total?: number }) =>
    Math.round((done / Math.max(1, total)) * 100)
  const lines: string[] = []
  // Ready and waiting add no line here. Other states, such as a failure, add their error text, or
  // an empty string that is filtered out before drawing.
  if (work?.state === 'working') lines.push(textOf('matteWorking', { percent: percentOf(work) }))
  else if (work && work.state !== 'ready' && work.state !== 'waiting')
    lines.push(work.error ? errorText(work.error) : '')
  // A fill that has no state yet is shown as waiting, so an erased clip has a line from the start.
  if (item.subjectMatte?.erase) {
    if (!fill || fill.state === 'waiting') lines.push(textOf('fillWaiting'))
    else if (fill.state === 'working') lines.push(textOf('fillWorking', { percent: percentOf(fill) }))
    else if (fill.state === 'ready') lines.push(textOf('fillReady'))
    else lines.push(textOf('fillFailed', { error: fill.error ? errorText(fill.error) : '' }))
  }
  // While the matte is not ready, the retry is for the matte job; once it is, the retry is for the
  // fill made from that matte.
  return (
    <>
      {lines.filter(Boolean).map((line) => (
        <p key={line} className="quobrix-effects-empty" role="status">
          {line}
        </p>
      ))}
      {job && <VisionRetry job={work?.state === 'ready' ? fillOfMatte(job) : job} />}
    </>
  )
}
