/*
 * Draws the curve editors of a clip's colour grade and turns each edit into parameter values of
 * the curves effect. Every channel works on the same grade record: its points are read from the
 * effect's parameters, previewed while the editor reports live changes, then committed or
 * cancelled. A channel name doubles as the prefix of its parameter names, so `red` is stored under
 * `redPoints`, `redShadowX` and so on.
 */
import { useState } from 'react'
import type { Point } from '@/base/geometry'
import type { TimelineItem } from '@/document/records'
import { CURVE_CHANNELS, curveShadowHighlightPoints, drawnColorCurve } from '@/document/values/color-curves'
import { completeEffectParams } from '@/document/values/effect-params'
import { curves } from '@/effects/color/curves'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { CurveEditor } from './curve-editor'
import './curves-panel.css'
import {
  cancelGradePreview,
  commitGrade,
  type GradeEffect,
  previewGrade,
  useGradeEffect,
} from './grade-effect'
import { WheelHeader } from './wheel-header'

type CurveChannel = (typeof CURVE_CHANNELS)[number]

const CHANNEL_COLORS: Record<CurveChannel, string> = {
  master: 'var(--text)',
  red: '#f0605c',
  green: '#4db367',
  blue: '#5b8def',
}

/** All curves side by side where there is room, else one at a time. The master curve acts after the others. */
export function CurvesPanel({ item, isDocked }: { item: TimelineItem; isDocked: boolean }) {
  const translate = useTranslate()
  const grade = useGradeEffect(item, curves.id)
  const [chosen, setChosen] = useState<CurveChannel>('master')
  return (
    <div className="quobrix-curves-panel" data-docked={isDocked || undefined}>
      {!isDocked && (
        <Segmented<CurveChannel>
          label={translate('editor.colorPanel.channel')}
          value={chosen}
          options={CURVE_CHANNELS.map((value) => [value, translate(`editor.colorPanel.channels.${value}`)])}
          onChange={setChosen}
        />
      )}
      {(isDocked ? CURVE_CHANNELS : [chosen]).map((channel) => (
        <ChannelCurve key={channel} grade={grade} channel={channel} />
      ))}
    </div>
  )
}

function ChannelCurve({ grade, channel }: { grade: GradeEffect; channel: CurveChannel }) {
  const translate = useTranslate()
  const points = pointsOf(grade, channel)
  // Edits write the point list alone and leave the shadow and highlight numbers as they were. That
  // works because pointsOf asks for a drawn curve before it looks at those numbers.
  const valuesOf = (next: readonly Point[]) => ({ [`${channel}Points`]: JSON.stringify(next) })
  const label = translate(`editor.colorPanel.channels.${channel}`)
  return (
    <div>
      <WheelHeader
        label={label}
        resetLabel={translate('editor.transitionPanel.resetParam', { label })}
        disabled={points.every(({ x, y }) => x === y)}
        onReset={() => commitGrade(grade, straightCurve(channel))}
      />
      <CurveEditor
        label={label}
        color={CHANNEL_COLORS[channel]}
        points={points}
        onLiveChange={(next) => previewGrade(grade, valuesOf(next))}
        onCommit={(next) => commitGrade(grade, valuesOf(next))}
        onCancel={() => cancelGradePreview(grade)}
      />
    </div>
  )
}

function pointsOf({ entry }: GradeEffect, channel: CurveChannel): readonly Point[] {
  const params = completeEffectParams(curves.id, entry.effect.params)
  const drawn = drawnColorCurve(params, channel)
  if (drawn) return drawn
  const { shadow, highlight } = curveShadowHighlightPoints(params, channel)
  // A point on the diagonal bends nothing, so it gets no handle. With shadow (0.25, 0.25) and
  // highlight (0.75, 0.8) the editor receives (0, 0), (0.75, 0.8) and (1, 1).
  const inner = [shadow, highlight].filter(({ x, y }) => x !== y)
  return [{ x: 0, y: 0 }, ...inner, { x: 1, y: 1 }]
}

function straightCurve(channel: CurveChannel) {
  // A reset has to cover all five fields. With the point list alone put back, an older shadow or
  // highlight number would show through again in pointsOf.
  const fields = ['ShadowX', 'ShadowY', 'HighlightX', 'HighlightY', 'Points']
  return Object.fromEntries(
    fields.map((field) => [`${channel}${field}`, curves.params[`${channel}${field}`]!.default]),
  )
}
