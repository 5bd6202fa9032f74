import { Input } from '@/ui/kit/input'

interface LiveTextFieldProps {
  label: string
  value: string
  placeholder?: string
  onLiveChange(text: string): void
  onCommit(text: string): void
  onCancel(): void
}

const MOST_LETTERS = 2000

/** One line that the picture follows while it is typed; leaving the field keeps it, Escape takes it back. */
export function LiveTextField(props: LiveTextFieldProps) {
  const { label, value, placeholder = label, onLiveChange, onCommit, onCancel } = props
  return (
    <Input
      key={value}
      className="quobrix-compact-field"
      aria-label={label}
      placeholder={placeholder}
      maxLength={MOST_LETTERS}
      defaultValue={value}
      onChange={({ currentTarget }) => onLiveChange(currentTarget.value)}
      onBlur={({ currentTarget }) => {
        if (currentTarget.value === value) onCancel()
        else onCommit(currentTarget.value)
      }}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Escape') event.currentTarget.value = value
        if (event.key === 'Escape' || event.key === 'Enter') event.currentTarget.blur()
      }}
    />
  )
}
