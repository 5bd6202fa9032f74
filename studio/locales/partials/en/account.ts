/**
 * Holds the English texts for the settings, for signing in to the desktop app through the browser,
 * and for reporting a problem. Autosave needs three texts: a count of 1 gives "Every minute", 5
 * gives "Every 5 minutes", and autosaveOff is separate because a count of 0 would read "Every 0
 * minutes".
 */
const account = {
  label: 'Account',
  settings: 'Settings',
  tabs: {
    general: 'General',
    editing: 'Editing',
    agents: 'Agents',
    privacy: 'Privacy',
    account: 'Account',
  },
  autosave: 'Autosave',
  autosaveDescription: 'How often an open project is saved while you work.',
  autosaveOff: 'Off',
  autosaveEvery_one: 'Every minute',
  autosaveEvery_other: 'Every {{count}} minutes',
  showFilmstrips: 'Filmstrips',
  showFilmstripsDescription: 'Video clips on the timeline show their pictures.',
  updates: 'Updates',
  update: {
    check: 'Check for updates',
    checking: 'Checking',
    downloading: 'Downloading',
    installing: 'Saving and restarting',
    move: 'Move to Applications',
  },
  signOut: 'Sign out',
}

/**
 * The b tags in openTip mark the bold words and have to stay a pair. failed allows another try in
 * place, while invalid sends the user back to the app.
 */
const auth = {
  desktop: {
    title: 'Sign in to the desktop app',
    description: 'Your browser passes the sign-in on to Quobrix Studio on this computer.',
    continueAs: 'Continue as {{name}}',
    otherAccount: 'Use another account',
    opening: 'Signing in to the app…',
    doneTitle: 'You’re signed in',
    doneDescription: 'Go on in the desktop app. You can close this tab.',
    openTip: 'Did nothing open? Allow your browser to open <b>Quobrix Studio</b>.',
    openAgain: 'Open the app',
    failed: 'The sign-in did not work. Try again, or start again from the app.',
    invalid: 'This sign-in link is not valid. Start again from the app.',
  },
}

/**
 * The description promises a report without names; withMessages is the separate choice to add the
 * conversation's wording.
 */
const privacy = {
  report: {
    title: 'Report a problem',
    description: 'The report holds the steps of the failed request, without names of files and people.',
    note: 'What went wrong?',
    withMessages: 'Include what was written in the conversation',
    sent: 'Thank you. The report is sent.',
    failed: 'The report could not be sent',
  },
}

export default { account, auth, privacy }
