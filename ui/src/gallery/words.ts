const PLACES = [
  'github.com',
  'intranet.acme-industries.example',
  'mail.acme.example',
  'gateway.frankfurt.acme.example',
  'tickets.bluefin-labs.example',
  'payroll.acme.example',
];

/** Sample texts in three languages: short ones, long compound words, and a right-to-left script. */
const en = {
  name: 'Password Vault',
  summary: 'Passwords that never leave this computer.',
  action: 'Start check',
  other: 'Not now',
  long: 'Orvex checks this computer’s security settings and looks for threats. The results stay on this computer.',
  value: 'ana.vasquez@acme.example',
  short: 'Connected',
  options: ['All', 'Open', 'Blocked'],
  address: 'Address',
  user: 'User',
  password: 'Password',
  note: 'Note',
  places: PLACES,
};

export type Words = typeof en;

export const WORDS: Record<string, Words> = {
  en,
  de: {
    name: 'Verschlüsselungseinstellungen',
    summary: 'Datenschutzgrundverordnungskonforme Aufbewahrung vertraulicher Zugangsberechtigungen.',
    action: 'Sicherheitsüberprüfung starten',
    other: 'Benachrichtigungseinstellungen öffnen',
    long: 'Orvex prüft die Sicherheitseinstellungen dieses Computers und sucht nach Bedrohungen. Die Ergebnisse bleiben auf diesem Computer.',
    value: 'annegret.schwarzenberger-lindenthal@donaudampfschifffahrt.example',
    short: 'Verbindungswiederherstellung',
    options: ['Sämtliche', 'Unverschlüsselte', 'Zugriffsbeschränkte'],
    address: 'Internetadresse',
    user: 'Benutzername',
    password: 'Zugangsberechtigungskennwort',
    note: 'Anmerkungen',
    places: PLACES,
  },
  ar: {
    name: 'خزنة كلمات المرور',
    summary: 'كلمات مرور لا تغادر هذا الكمبيوتر أبدًا.',
    action: 'بدء الفحص',
    other: 'ليس الآن',
    long: 'يفحص Orvex إعدادات الأمان في هذا الكمبيوتر ويبحث عن التهديدات. تبقى النتائج على هذا الكمبيوتر.',
    value: 'ana.vasquez@acme.example',
    short: 'متصل',
    options: ['الكل', 'مفتوح', 'محظور'],
    address: 'العنوان',
    user: 'المستخدم',
    password: 'كلمة المرور',
    note: 'ملاحظة',
    places: PLACES,
  },
};

export const wordsOf = (code: string): Words => WORDS[code] ?? en;
