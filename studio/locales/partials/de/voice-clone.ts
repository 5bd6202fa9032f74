/**
 * Leads the user in German through cloning a voice: choosing or recording a sample, trimming it,
 * agreeing to the terms and naming the result. The minimum of 15 seconds is stated in both the
 * guide and trimHint, so a new limit means changing both. creatingHint quotes the filter label
 * "Geklonte Stimme" and has to match filter. The consent text wraps the link words in a pair of
 * terms tags, which must both survive an edit for the link to be placed. The keys Male and Female
 * are capitalised, unlike their neighbours, and lookups are case-sensitive. script is read aloud
 * by the user, so it has to stay natural spoken German.
 */
export default {
  voiceClone: {
    title: 'Stimme klonen',
    guide: {
      duration: {
        label: 'Dauer:',
        text: 'Nimm mindestens 15 Sekunden auf',
      },
      quality: {
        label: 'Qualität:',
        text: 'Sprich lebendig und deutlich',
      },
      speaker: {
        label: 'Sprecher:',
        text: 'Nur eine Person, möglichst ohne Hintergrundgeräusche',
      },
    },
    modes: {
      upload: 'Hochladen',
      record: 'Aufnehmen',
    },
    pick: 'Stimmprobe hochladen oder hierher ziehen',
    pickTypes: 'Audio/Video: .mp3, .wav, .mp4, .mov',
    samples: {
      upload: 'Stimmprobe',
      record: 'Aufgenommene Probe',
    },
    trimHint: 'Schneide auf einen Bereich mit mindestens 15 Sekunden deutlicher Sprache zu.',
    trimStart: 'Anfang der Probe',
    trimEnd: 'Ende der Probe',
    remove: 'Probe entfernen',
    play: 'Audio abspielen',
    pause: 'Audio anhalten',
    scriptTitle: 'Lies das laut vor, dann wird es am besten:',
    script:
      'Ich spreche deutlich und in gleichmäßigem Tempo, damit das System meine Stimme genau erfassen kann. Diese Probe zeigt, wie das Klonen von Stimmen funktioniert.',
    microphone: 'Mikrofon',
    start: 'Aufnahme starten',
    stop: 'Aufnahme beenden',
    startHint: 'zum Starten auf das Mikrofon klicken',
    consent:
      'Ich bestätige, dass ich alle nötigen Rechte, Lizenzen und Einwilligungen habe, um diese Inhalte hochzuladen, und stimme den <terms>Nutzungsbedingungen von Quobrix</terms> zu.',
    name: 'Name',
    namePlaceholder: 'z. B. Meine Stimme',
    language: 'Originalsprache',
    gender: 'Geschlecht',
    genders: {
      Male: 'Männlich',
      Female: 'Weiblich',
    },
    creating: 'Stimme wird geklont ...',
    creatingTime: 'Das dauert meist etwa 30 Sekunden',
    creatingHint: 'Deine geklonte Stimme erscheint dann unter dem Filter „Geklonte Stimme“.',
    filter: 'Geklonte Stimme',
    cancel: 'Abbrechen',
    continue: 'Weiter',
    clone: 'Stimme klonen',
    errors: {
      unreadable: 'Diese Datei konnte nicht gelesen werden.',
      microphone:
        'Das Mikrofon konnte nicht geöffnet werden. Erlaube es im Browser und versuch es noch einmal.',
    },
  },
}
