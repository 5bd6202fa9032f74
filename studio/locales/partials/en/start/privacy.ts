/**
 * English texts for asking permission to send data and for reporting a problem by hand. The
 * descriptions are promises to the user about what is sent and what is left out, such as file
 * names and addresses, so they have to change together with the data that is collected.
 */
export default {
  privacy: {
    prompt: {
      title: 'Help improve Quobrix Studio?',
      description:
        'With your permission, Studio sends the following to its makers. It never sends your media, your projects or what you write.',
      notNow: 'Not now',
      allowAll: 'Allow',
    },
    errors: 'Error reports',
    errorsDescription: 'What went wrong and where in the program, without file names and addresses.',
    agent: 'Assistant quality',
    agentDescription: 'Which tools the assistant ran and whether they worked.',
    usage: 'Usage',
    usageDescription: 'Which features are used and how fast they run.',
    report: {
      send: 'Send report',
      title: 'Report a problem',
      description: 'The report holds the steps of the failed request, without names of files and people.',
      note: 'What went wrong?',
      withMessages: 'Include what was written in the conversation',
      sent: 'Thank you. The report is sent.',
      failed: 'The report could not be sent',
    },
  },
}
