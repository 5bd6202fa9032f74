/*
 * Shows the state of one custom shader as a small pill, with a button where the user can get it
 * running again. A pure function turns the compile flag, the draft's report and the committed
 * report into tone, text key and action; the component subscribes to the stores and draws the
 * outcome.
 */
import { useSyncExternalStore } from 'react'
import type { ShaderReport } from '@/gpu/records'
import { getCustomShader, subscribeCustomShaders } from '@/gpu/shaders/custom-shaders'
import {
  liftShaderQuarantine,
  resumeCustomShaders,
  shaderStatus,
  shaderStatusChanges,
  subscribeShaderStatus,
} from '@/gpu/shaders/shader-status'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import './shader-status-pill.css'

interface StatusPill {
  tone: 'muted' | 'ok' | 'warn' | 'error'
  key: 'compiling' | 'errors' | 'quarantined' | 'off' | 'tooSlow' | 'heavy' | 'ready'
  count?: number
  ms?: number
  action?: 'runAnyway' | 'turnBackOn'
}

/** The draft's own word counts until it draws. */
function shaderStatusPill(
  isCompiling: boolean,
  draft: ShaderReport | null,
  committed: ShaderReport,
): StatusPill {
  // Comes first, so a report from before the running compile is not shown as current.
  if (isCompiling) return { tone: 'muted', key: 'compiling' }
  // A draft with errors hides a committed shader that is ready; once the draft is ready too, the
  // committed report speaks.
  const report = draft && draft.state !== 'ready' ? draft : committed
  // Whole milliseconds, 0 without a prediction: 16.6 becomes 17.
  const ms = Math.round(report.predictedMs ?? 0)
  switch (report.state) {
    case 'compiling':
      return { tone: 'muted', key: 'compiling' }
    case 'error': {
      const errors = report.issues.filter(({ severity }) => severity === 'error')
      // At least 1, so an error state whose issues are all warnings never reads as 0 errors.
      return { tone: 'error', key: 'errors', count: Math.max(1, errors.length) }
    }
    case 'quarantined':
      return { tone: 'error', key: 'quarantined', action: 'runAnyway' }
    case 'disabled':
      return { tone: 'error', key: 'off', action: 'turnBackOn' }
    case 'too_slow':
      return { tone: 'error', key: 'tooSlow', ms }
    case 'ready':
      return report.warnings.includes('heavy')
        ? { tone: 'warn', key: 'heavy', ms }
        : { tone: 'ok', key: 'ready' }
  }
}

interface ShaderStatusPillProps {
  shaderId: string
  isCompiling: boolean
  draft: ShaderReport | null
}

export function ShaderStatusPill({ shaderId, isCompiling, draft }: ShaderStatusPillProps) {
  const translate = useTranslate()
  // The value is not needed here: the subscription redraws the pill, and shaderStatus is read
  // afresh below.
  useSyncExternalStore(subscribeShaderStatus, shaderStatusChanges)
  const shader = useSyncExternalStore(subscribeCustomShaders, () => getCustomShader(shaderId))
  if (!shader) return null
  const { tone, key, count = 0, ms = 0, action } = shaderStatusPill(isCompiling, draft, shaderStatus(shader))
  const help = () => (action === 'runAnyway' ? liftShaderQuarantine(shader) : resumeCustomShaders())
  return (
    <>
      <span className="quobrix-shader-pill" role="status" data-tone={tone} data-shader-status={key}>
        <i />
        {translate(`shaderEditor.status.${key}`, { count, ms })}
      </span>
      {action && (
        <Button variant="secondary" size="xs" onClick={help}>
          {translate(`effects.shader.${action}`)}
        </Button>
      )}
    </>
  )
}
