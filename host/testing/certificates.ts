/** Creates certificates for test servers, including invalid ones. */
import { generateKeyPairSync, type KeyObject, randomBytes, sign } from 'node:crypto';

interface TestCertificate {
  der: Buffer;
  /** The certificate in PEM format, as `node:tls` and `node:https` expect it. */
  cert: string;
  key: string;
  name: Buffer;
  privateKey: KeyObject;
}

interface CertificateOptions {
  name?: string;
  organisation?: string;
  /** The host names that it is valid for. */
  sites?: string[];
  /** The number of days until it expires. */
  validFor?: number;
  /** Object identifiers as hexadecimal strings. */
  policies?: string[];
  /** Default: self-signed. */
  issuer?: TestCertificate;
  isAuthority?: boolean;
}

const DAY_MS = 86_400_000;
const ECDSA_WITH_SHA256 = '2a8648ce3d040302';

const element = (tag: number, ...content: (Buffer | string)[]): Buffer => {
  const value = Buffer.concat(content.map((part) => (typeof part === 'string' ? Buffer.from(part) : part)));
  const { length } = value;
  const size = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...size]), value]);
};
const sequence = (...parts: Buffer[]) => element(0x30, ...parts);
const oid = (hex: string) => element(0x06, Buffer.from(hex, 'hex'));
const attribute = (type: string, text: string) => element(0x31, sequence(oid(type), element(0x0c, text)));
const extension = (type: string, value: Buffer) => sequence(oid(type), element(0x04, value));
const time = (moment: number) => element(0x18, new Date(moment).toISOString().replace(/\.\d+|\D(?!$)/g, ''));

export function makeCertificate(options: CertificateOptions = {}): TestCertificate {
  const { name = 'Test', organisation, sites = [], validFor = 90, policies = [], isAuthority = false } = options;
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const subject = sequence(
    attribute('550403', name),
    ...(organisation === undefined ? [] : [attribute('55040a', organisation)]),
  );
  const issuer = options.issuer ?? { name: subject, privateKey };
  const algorithm = sequence(oid(ECDSA_WITH_SHA256));
  const end = Date.now() + validFor * DAY_MS;
  const signed = sequence(
    element(0xa0, element(0x02, Buffer.from([2]))),
    element(0x02, Buffer.from([1]), randomBytes(8)),
    algorithm,
    issuer.name,
    sequence(time(Math.min(Date.now(), end) - DAY_MS), time(end)),
    subject,
    publicKey.export({ type: 'spki', format: 'der' }),
    element(
      0xa3,
      sequence(
        extension('551d13', sequence(...(isAuthority ? [element(0x01, Buffer.from([0xff]))] : []))),
        ...(sites.length > 0 ? [extension('551d11', sequence(...sites.map((site) => element(0x82, site))))] : []),
        ...(policies.length > 0
          ? [extension('551d20', sequence(...policies.map((policy) => sequence(oid(policy)))))]
          : []),
      ),
    ),
  );
  const signature = sign('sha256', signed, issuer.privateKey);
  const der = sequence(signed, algorithm, element(0x03, Buffer.from([0]), signature));
  return {
    der,
    cert: `-----BEGIN CERTIFICATE-----\n${der.toString('base64')}\n-----END CERTIFICATE-----\n`,
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    name: subject,
    privateKey,
  };
}
