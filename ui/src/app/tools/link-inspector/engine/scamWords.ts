/** Words that are common in the addresses of scam sites, in English, Portuguese and a few other languages. */

import { words } from './text.ts';

export const DELIVERY_WORDS: ReadonlySet<string> = new Set(
  words(`
    delivery parcel package tracking track fee fees customs pay redelivery
    encomenda encomendas entrega taxa taxas portes alfandega pagar multa
  `),
);

export const SIGN_IN_WORDS: ReadonlySet<string> = new Set(
  words(`
    login signin logon verify verification account update secure security password wallet unlock confirm billing
    suspended suspend recover recovery authenticate auth 2fa otp banking payment invoice refund
    acesso entrar conta verificar atualizar actualizar confirmar pagamento reembolso fatura factura cartao senha
    cuenta acceso iniciar connexion konto anmelden passwort accesso accedi inloggen logowanie
  `),
);

/** These are also common in the names of honest sites. */
const TOO_COMMON_IN_NAMES: ReadonlySet<string> = new Set(words('track pay fee update security acceso connexion konto'));
export const SCAM_NAME_WORDS: ReadonlySet<string> = new Set([
  ...[...DELIVERY_WORDS, ...SIGN_IN_WORDS].filter((word) => !TOO_COMMON_IN_NAMES.has(word)),
  ...words('envio cliente apoio suporte support seguro segura portagem payee deregister dostawa'),
]);

/** These are long enough to be recognised within a longer word. */
export const LONG_SCAM_WORDS: readonly string[] = words(`
  pagamento encomenda alfandega reembolso verificar atualizar actualizar confirmar
  redelivery verification authenticate suspended
`);
