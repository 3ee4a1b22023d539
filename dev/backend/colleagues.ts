/** Who else is in the company network, and how each meets a file that is offered. */
import type { ActiveUser } from '../../contract/endpoints/files.ts';

export type Manner =
  | 'accepts'
  /** Accepts, and sends a file back. */
  | 'returns'
  | 'declines'
  | 'ignores'
  | 'unreachable'
  /** The line breaks half-way. */
  | 'breaks'
  /** Accepts, and thinks better of it half-way. */
  | 'stops';

export interface Colleague {
  name: string;
  device: string;
  group: string;
  email: string;
  manner: Manner;
  online: boolean;
  /** Of another company. */
  external: boolean;
}

const colleague = (name: string, group: string, manner: Manner, more: Partial<Colleague> = {}): Colleague => {
  const [first = '', last = ''] = name.toLowerCase().split(' ');
  const email = `${first}.${last}@acme.example`;
  return { name, group, manner, device: `LNX-${first}-${last}`, email, online: true, external: false, ...more };
};

export const colleagues = (): Colleague[] => [
  colleague('Ben Adeyemi', 'Engineering', 'accepts'),
  colleague('Carla Moreau', 'Engineering', 'declines'),
  colleague('Dmitri Volkov', 'Engineering', 'ignores'),
  colleague('Emma Lindqvist', 'Finance', 'breaks'),
  colleague('Farid Haddad', 'Finance', 'stops'),
  colleague('Grace Okafor', 'Sales', 'returns'),
  colleague('Hana Sato', 'Sales', 'unreachable'),
  colleague('Ivan Petrov', 'Sales', 'accepts', { online: false }),
  colleague('Julia Weber', '', 'accepts', { external: true, email: 'julia.weber@northwind.example' }),
];

const FIRST = ['Ada', 'Émile', 'Ömer', 'Zoë', 'Noah', 'Mina', 'Luca', 'Ines', 'Kofi', 'Yara', 'Theo', 'Sana', 'Paul'];
const LAST = [
  'Okoye',
  'Ferrari',
  'Nguyen',
  'Schmidt',
  'García',
  'Kowalski',
  'Haas',
  'Rossi',
  'Ahmed',
  'Lund',
  'Wright',
];

/** As in a large company; some have the same name. */
export const manyColleagues = (count: number): Colleague[] =>
  Array.from({ length: count }, (_, number) => {
    const name = `${FIRST[number % FIRST.length]} ${LAST[number % LAST.length]}`;
    return colleague(name, `Site ${1 + (number % 40)}`, 'accepts', {
      device: `LNX-${String(number).padStart(6, '0')}`,
      online: number % 3 !== 0,
    });
  });

/** Addresses in the tunnel, by the place in the list. */
export const addressOf = (place: number): string => `10.20.${1 + Math.floor(place / 250)}.${1 + (place % 250)}`;

/** As the gateway lists them, by their names. */
export function activeUsers(all: Colleague[], own: [name: string, user: ActiveUser]): Record<string, ActiveUser> {
  const users = new Map([own]);
  for (const [place, { name, device, group, online, external }] of all.entries()) {
    if (!online || external) continue;
    const unique = users.has(name) ? `${name} (PC${place})` : name;
    users.set(unique, { commonname: device, group, ip: addressOf(place) });
  }
  return Object.fromEntries(users);
}

/** As the transfer listener lists them. */
export const roster = (all: Colleague[]) =>
  all.map(({ name, device, email, online, external }, place) => ({
    commonname: device,
    username: name,
    email,
    connected: online,
    external,
    local_ip: addressOf(place),
  }));
