/**
 * Explains in German how far the assistant may go without asking. autoDescription promises a
 * question before files are deleted or overwritten, while autoFullAccessDescription says the
 * agent's own tools run unasked, so the text shown has to follow the access setting. That paid
 * steps still ask is stated in the footer, the setting and the confirmation; keep the three in
 * agreement. The quoted mode name "Auto" and the path "Einstellungen › Agenten" repeat labels and
 * have to change with them.
 */
export default {
  runMode: {
    label: 'Ablauf: {{mode}}',
    heading: 'So läuft es ab',
    ask: 'Fragen',
    askDescription: 'Fragt vor jeder Änderung, jedem Import und jeder Ausgabe.',
    plan: 'Planen',
    planDescription: 'Zeigt den Plan und die nötigen Credits. Beginnt, wenn du zustimmst.',
    auto: 'Auto',
    autoDescription:
      'Läuft von Anfang bis Ende. Änderungen lassen sich rückgängig machen; bevor deine Dateien gelöscht oder überschrieben werden, wird weiterhin gefragt.',
    autoFullAccessDescription:
      'Läuft mit Vollzugriff von Anfang bis Ende: Die eigenen Werkzeuge des Agenten laufen ohne Nachfrage, auch beim Löschen.',
    footer: 'Bezahlte Schritte fragen immer. Den Vollzugriff findest du unter Einstellungen › Agenten.',
    fullAccess: 'Vollzugriff',
    fullAccessSettingDescription:
      'Im Modus „Auto“ laufen die eigenen Werkzeuge des Agenten ohne Nachfrage, auch beim Löschen. Was er direkt an Dateien ändert, lässt sich nicht rückgängig machen. Bezahlte Schritte fragen weiterhin.',
    fullAccessConfirmTitle: 'Vollzugriff einschalten?',
    fullAccessConfirmDescription:
      'Der Agent kann ohne Nachfrage Befehle ausführen, Dateien ändern oder löschen und das Netzwerk oder verbundene Dienste mit deinem Konto benutzen. Was er direkt an Dateien ändert, macht „Rückgängig“ in der Timeline nicht ungeschehen. Bezahlte Schritte fragen weiterhin.',
    keepFullAccess: 'Auch für neue Chats',
    fullAccessConfirm: 'Vollzugriff einschalten',
    cancel: 'Abbrechen',
    approveAndBuild: 'Zustimmen und erstellen',
  },
}
