/**
 * Holds the German messages for pages that fail to load, parts that crash, and projects that
 * cannot be saved or copied. Under routeError, the title and description pairs say what happened,
 * while the cause texts add a likely reason and a way out. The errorBoundary headings go from the
 * whole program through a feature down to a single component, so the wording claims no more than
 * what broke. There are two copyFailed keys: the one in routeError is about copying error details,
 * the one directly under app about saving a copy of a project. They can't stand in for each other.
 */
export default {
  app: {
    notices: 'Mitteilungen',
    routeError: {
      causeDamaged:
        'Eine Datei dieses Projekts ist beschädigt und lässt sich nicht lesen. Hole sie aus einer Sicherung zurück oder lege das Projekt in den Papierkorb.',
      title: 'Etwas ist schiefgegangen',
      description: 'Quobrix Studio konnte diese Seite nicht fertig laden.',
      projectNotFoundTitle: 'Dieses Projekt ist nicht zu finden',
      projectNotFoundDescription:
        'Vielleicht wurde es verschoben oder gelöscht, oder der Link ist alt. Die anderen Projekte deines Arbeitsbereichs sind noch da.',
      pageNotFoundTitle: 'Diese Seite gibt es nicht',
      pageNotFoundDescription:
        'Vielleicht ist die Adresse falsch geschrieben oder der Link veraltet. Deine Projekte sind noch da.',
      backToProjects: 'Zurück zu den Projekten',
      supportHint: 'Wenn du Hilfe brauchst, kopiere die Fehlerdetails und schicke sie an die Entwickler.',
      copyDetails: 'Fehlerdetails kopieren',
      detailsCopied: 'Die Fehlerdetails wurden kopiert',
      copyFailed: 'Die Fehlerdetails konnten nicht kopiert werden',
      causePermission:
        'Quobrix Studio darf den Ordner des Arbeitsbereichs nicht mehr verwenden. Verbinde ihn neu oder wähle einen anderen.',
      causeMissing:
        'Der Ordner des Arbeitsbereichs ist nicht zu finden. Vielleicht wurde er verschoben, umbenannt oder gelöscht.',
      causeUnsupported:
        'Der Ordner des Arbeitsbereichs liegt auf einem Laufwerk, das nicht alles kann, was Quobrix Studio braucht, wie oft bei Cloud- und Netzwerkordnern. Ein Ordner auf einer lokalen Festplatte löst das meist.',
    },
    errorBoundary: {
      appError: 'Quobrix Studio ist auf ein Problem gestoßen',
      featureError: 'Hier ist etwas schiefgegangen',
      componentError: 'Dieser Teil kann nicht angezeigt werden',
      unexpectedError: 'Ein unerwarteter Fehler ist aufgetreten.',
      tryAgain: 'Erneut versuchen',
      reloadPage: 'Seite neu laden',
    },
    projectSaveFailed: 'Das Projekt konnte nicht gespeichert werden',
    storageFull:
      'Es ist kein Platz mehr. Schaffe Platz auf der Festplatte oder lösche Medien, die kein Projekt braucht.',
    copyRunning: '„{{name}}“ wird kopiert …',
    copyDone: '„{{name}}“ wurde im Ordner „{{folder}}“ gespeichert',
    copyFailed: 'Die Kopie konnte nicht gespeichert werden',
  },
}
