/*
 * Shows what an export will yield and which checks speak against it. The state of the prepared
 * export decides the output: a waiting line, a single refusal, or the expected length and size
 * followed by the checks. Refusals and checks share one line component, so a severity has the same
 * icon in both.
 */
import { Check, CircleAlert, Info, TriangleAlert } from 'lucide'
import { MIX_RATE } from '@/audio/mixdown/mix-format'
import { formatDurationText } from '@/document/values/timecode'
import type { ExportCheck } from '@/media/export/preflight'
import type { RenderableJob } from '@/media/records'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { fileSizeText } from './file-size'
import type { PreparedExport } from './prepared-export'

/**
 * Keyed by the severities of `ExportCheck`, so a new severity doesn't compile until it has an
 * icon.
 */
const ICONS: Record<ExportCheck['severity'], IconComponent> = {
  ok: createIcon(Check, 'CheckPassedIcon'),
  info: createIcon(Info, 'CheckInfoIcon'),
  warning: createIcon(TriangleAlert, 'CheckWarningIcon'),
  error: createIcon(CircleAlert, 'CheckFailedIcon'),
}

/** Two channels of 16 bits a sample. */
const PCM_BITRATE = 2 * 16 * MIX_RATE

/** What the export will be, and what stands in its way. What is well needs no line of its own. */
export function ExportChecks({ prepared }: { prepared: PreparedExport }) {
  const translate = useTranslate()
  if (prepared.status === 'checking') {
    return <p className="quobrix-export-checks">{translate('export.dialog.checking')}</p>
  }
  if (prepared.status === 'refused') {
    return (
      <p className="quobrix-export-checks" role="alert">
        <CheckLine severity="error" text={prepared.reason} />
      </p>
    )
  }
  // The two returns above leave just the state that carries a job and its preflight.
  const { job, preflight } = prepared
  // Passed checks are filtered out, except `smart-copy-ready`, which is worth telling even when it
  // is `ok`. A fix is optional: without a `fixKey` the `filter(Boolean)` drops the gap, so no
  // stray space is left. Fix parameters win over detail parameters of the same name.
  return (
    <div className="quobrix-export-checks">
      <p>{outcomeText(job, translate)}</p>
      {preflight.checks
        .filter(({ id, severity }) => severity !== 'ok' || id === 'smart-copy-ready')
        .map(({ id, severity, titleKey, titleParams, detailKey, detailParams, fixKey, fixParams }) => (
          <CheckLine
            key={id}
            severity={severity}
            title={translate(titleKey, titleParams)}
            text={[
              translate(detailKey, detailParams),
              fixKey && translate(fixKey, { ...detailParams, ...fixParams }),
            ]
              .filter(Boolean)
              .join(' ')}
          />
        ))}
    </div>
  )
}

interface CheckLineProps {
  severity: ExportCheck['severity']
  title?: string
  text: string
}

function CheckLine({ severity, title, text }: CheckLineProps) {
  const Icon = ICONS[severity]
  return (
    <span className="quobrix-export-check" data-severity={severity}>
      <Icon size={14} />
      <span>
        {title && <strong>{title}. </strong>}
        {text}
      </span>
    </span>
  )
}

/**
 * Estimates the size from bitrates, before anything is encoded. With 300 frames at 30 fps,
 * 8,000,000 bits of video and 192,000 of audio a second, that is 10 s × 8,192,000 / 8 = 10,240,000
 * bytes.
 */
function outcomeText(job: RenderableJob, translate: ReturnType<typeof useTranslate>): string {
  const { clientSettings, durationFrames, snapshot } = job
  const seconds = durationFrames / snapshot.fps
  // An audio export has no picture, so the video share counts as zero.
  const videoBitrate = clientSettings.mode === 'video' ? clientSettings.videoBitrate : 0
  // PCM is uncompressed, so its rate follows from the sample format and not from the chosen
  // bitrate.
  const audioBitrate = clientSettings.audioCodec === 'pcm-s16' ? PCM_BITRATE : clientSettings.audioBitrate
  const size = fileSizeText(((videoBitrate + audioBitrate) * seconds) / 8)
  return translate('export.dialog.outcome', {
    length: formatDurationText(seconds),
    size,
  })
}
