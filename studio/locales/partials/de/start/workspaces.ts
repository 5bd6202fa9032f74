/**
 * Guides the user in German through keeping projects in the browser or in a folder, moving them,
 * and freeing space. The counted texts change more than the noun: with count 1, moved reads "1
 * Projekt liegt jetzt in", with 3 "3 Projekte liegen jetzt in". bringAlong_one leaves the number
 * out on purpose of grammar, and browserEmpty covers zero, which German plural rules would send to
 * the _other form. Copying and moving are worded apart: copyHint says the projects also stay where
 * they were. refused concerns a folder that can't be used, accessLost one whose permission has
 * gone, during which nothing is saved.
 */
export default {
  workspaces: {
    title: 'Wo deine Projekte liegen',
    text: 'In einem eigenen Ordner kannst du sie sehen, kopieren und sichern.',
    browser: 'Dieser Browser',
    browserFacts_one: '{{count}} Projekt. Wer die Browserdaten löscht, löscht es mit.',
    browserFacts_other: '{{count}} Projekte. Wer die Browserdaten löscht, löscht sie mit.',
    browserEmpty: 'Keine Projekte',
    chosen: 'Ordner, gewählt {{time}}',
    isOpen: 'Geöffnet',
    choose: 'Ordner wählen …',
    forget: '{{name}} aus der Liste entfernen',
    forgetHint: 'Aus der Liste entfernen. Der Ordner bleibt, wie er ist.',
    bringAlong_one: 'Das Projekt dieses Browsers mitnehmen',
    bringAlong_other: 'Die {{count}} Projekte dieses Browsers mitnehmen',
    bringHere: 'Hierher holen',
    copyHere: 'Projekte aus einem Ordner kopieren …',
    copyHint:
      'Für Projekte von Studio in deinem Browser: Wähle dort einen Ordner für sie und nimm ihn dann hier. Sie bleiben auch dort.',
    noneInFolder: '„{{name}}“ enthält keine Projekte von Studio in deinem Browser.',
    moving: 'Deine Projekte ziehen um',
    moved_one: '{{count}} Projekt liegt jetzt in „{{name}}“',
    moved_other: '{{count}} Projekte liegen jetzt in „{{name}}“',
    someLeft_one: '{{count}} Projekt liegt noch in diesem Browser',
    someLeft_other: '{{count}} Projekte liegen noch in diesem Browser',
    moveFailed: 'Deine Projekte liegen noch in diesem Browser',
    otherVersion:
      'Der Ordner enthält bereits eine andere Fassung davon. Öffne beide und behalte die, die du brauchst.',
    refused:
      'Studio darf „{{name}}“ nicht verwenden. Wähle den Ordner erneut und erlaube den Zugriff, oder nimm einen anderen.',
    noFolders:
      'Dieser Browser kann keine Ordner öffnen, deshalb bleiben deine Projekte in seinem eigenen Speicher. In Chrome oder Edge können sie in einem eigenen Ordner liegen.',
    storage: {
      open: 'Speicher …',
      title: 'Von Studio gespeichert',
      text: 'Neben deinen Projekten und ihren Medien belegt das hier Platz.',
      caches: 'Caches',
      cachesText: 'Entstehen neu, wenn sie gebraucht werden.',
      unpacked: 'Entpackte Filme. Sie können mit „{{name}}“ gehen, aus dem Papierkorb.',
      saveCopy: 'Kopie sichern',
      failed: 'Der Speicher ließ sich nicht ändern',
    },
    accessLost: {
      title: 'Studio darf „{{name}}“ nicht mehr verwenden',
      text: 'Bis du es wieder erlaubst, kann nichts gespeichert werden.',
    },
  },
}
