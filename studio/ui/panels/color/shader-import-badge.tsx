/*
 * Draws a pill that sums up a check of pasted shader code in one of four states, or nothing while
 * there is no result. A single status word picks the tone, the data attribute and the translated
 * text.
 */
import type { ShaderImportCheck } from '@/gpu/shaders/import/records'
import { useTranslate } from '@/ui/kit/use-translate'
import './shader-status-pill.css'

interface ShaderImportStatusBadgeProps {
  checking: boolean
  checked: ShaderImportCheck | null
}

/** Whether the pasted code can be used. */
export function ShaderImportStatusBadge({ checking, checked }: ShaderImportStatusBadgeProps) {
  const translate = useTranslate()
  // A running check hides an older result.
  const status = checking ? 'checking' : checked && importStatus(checked)
  if (!status) return null
  const count = status === 'refused' ? (checked?.outcome.issues.length ?? 0) : 0
  const tones = { checking: 'muted', ready: 'ok', refused: 'error', error: 'error' } as const
  return (
    <span
      className="quobrix-shader-pill"
      role="status"
      data-tone={tones[status]}
      data-shader-import-status={status}
    >
      <i />
      {translate(`shaderImport.status.${status}`, { count })}
    </span>
  )
}

function importStatus({ outcome, probe }: ShaderImportCheck): 'refused' | 'ready' | 'error' {
  // Code that was translated still counts as an error until the probe is ready, and a missing
  // probe is not ready.
  if (!outcome.ok && outcome.issues.length > 0) return 'refused'
  return probe?.state === 'ready' ? 'ready' : 'error'
}
