/*
 * Lays out one line of settings, with the label and its optional description in one block and the
 * control after it.
 */
import type { ReactNode } from 'react'
import './settings-row.css'

interface SettingsRowProps {
  label: ReactNode
  description?: ReactNode
  /** The control. */
  children: ReactNode
}

export function SettingsRow({ label, description, children }: SettingsRowProps) {
  return (
    <div className="quobrix-settings-row">
      <div>
        <strong>{label}</strong>
        {description && <p>{description}</p>}
      </div>
      {children}
    </div>
  )
}
