/**
 * Asks in German for consent to send data and words the problem report. The prompt's description
 * ends by announcing a list, so the errors, agent and usage entries have to be shown after it.
 * These texts are promises about what is sent and what is left out: when the data changes, the
 * wording has to change with it.
 */
export default {
  privacy: {
    prompt: {
      title: 'Hilfst du mit, Quobrix Studio zu verbessern?',
      description:
        'Mit deiner Erlaubnis sendet Studio Folgendes an seine Entwickler. Nie gesendet werden deine Medien, deine Projekte und das, was du schreibst.',
      notNow: 'Jetzt nicht',
      allowAll: 'Erlauben',
    },
    errors: 'Fehlerberichte',
    errorsDescription: 'Was im Programm schiefging und wo, ohne Dateinamen und Adressen.',
    agent: 'Qualität des Assistenten',
    agentDescription: 'Welche Werkzeuge der Assistent benutzt hat und ob sie funktioniert haben.',
    usage: 'Nutzung',
    usageDescription: 'Welche Funktionen benutzt werden und wie schnell sie sind.',
    report: {
      send: 'Bericht senden',
      title: 'Problem melden',
      description:
        'Der Bericht enthält die Schritte der fehlgeschlagenen Anfrage, ohne Namen von Dateien und Personen.',
      note: 'Was ist schiefgegangen?',
      withMessages: 'Den Wortlaut der Unterhaltung mitsenden',
      sent: 'Danke. Der Bericht ist gesendet.',
      failed: 'Der Bericht konnte nicht gesendet werden',
    },
  },
}
