/*
 * Lists shader faults, with their place in the code where they have one. Rows with a place are
 * buttons that pass line and column to onReveal; the others are plain text behind a dash.
 */
import type { ShaderIssue } from '@/gpu/records'
import { shaderFaultText } from '@/locales/catalogue-names'
import { useTranslate } from '@/ui/kit/use-translate'
import './shader-issues-list.css'

interface ShaderIssuesListProps {
  issues: readonly ShaderIssue[]
  /** Stands above them. */
  message?: string
  onReveal(line: number, column: number): void
}

export function ShaderIssuesList({ issues, message, onReveal }: ShaderIssuesListProps) {
  const translate = useTranslate()
  if (issues.length === 0 && !message) return null
  return (
    <ul className="quobrix-shader-issues" aria-label={translate('shaderEditor.issues')}>
      {message && <li data-severity="error">{message}</li>}
      {issues.map(({ severity, code, message: text, line = 0, column = 1 }) => (
        <li key={`${line}:${column}:${code}:${text}`} data-severity={severity}>
          {line > 0 ? (
            <button type="button" onClick={() => onReveal(line, column)}>
              <b>{`${line}:${column}`}</b>
              {shaderFaultText({ code, message: text })}
            </button>
          ) : (
            <>
              <b>—</b>
              {shaderFaultText({ code, message: text })}
            </>
          )}
        </li>
      ))}
    </ul>
  )
}
