/**
 * English texts for choosing how freely the agent runs: ask before each edit, show a plan first,
 * or run end to end. Full access is an addition to Auto, not a fourth mode, which is why its
 * setting text starts with "In Auto". The footer, the setting and the confirmation repeat that
 * paid steps still ask, so a change to that rule touches all three.
 */
export default {
  runMode: {
    label: 'Run mode: {{mode}}',
    heading: 'How it runs',
    ask: 'Ask',
    askDescription: 'Asks before each edit, import and spend.',
    plan: 'Plan',
    planDescription: 'Shows the plan with the credits it needs. Builds when you approve.',
    auto: 'Auto',
    autoDescription: 'Runs end to end. Edits stay undoable; deleting or writing over your files still asks.',
    autoFullAccessDescription:
      'Runs end to end with Full access: its own tools run without asking, deletions too.',
    footer: 'Paid steps always ask. Full access lives in Settings › Agents.',
    fullAccess: 'Full access',
    fullAccessSettingDescription:
      'In Auto, the agent’s own tools run without asking, deletions too. Changes it makes to files directly are not covered by Undo. Paid steps still ask.',
    fullAccessConfirmTitle: 'Turn on Full access?',
    fullAccessConfirmDescription:
      'The agent can run commands, change or delete files and use the network or connected services with your account, without asking. Changes it makes to files directly are not covered by timeline Undo. Paid steps still ask.',
    keepFullAccess: 'Use for new chats too',
    fullAccessConfirm: 'Turn on Full access',
    cancel: 'Cancel',
    approveAndBuild: 'Approve and build',
  },
}
