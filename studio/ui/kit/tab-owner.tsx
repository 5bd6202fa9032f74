interface TabOwnerProps {
  label: string
  tabIds: readonly string[]
}

/** The list of tabs that have buttons and fields beside them: in the list itself only tabs may stand. */
export function TabOwner({ label, tabIds }: TabOwnerProps) {
  return (
    <div className="quobrix-hidden-text" role="tablist" aria-label={label} aria-owns={tabIds.join(' ')} />
  )
}
