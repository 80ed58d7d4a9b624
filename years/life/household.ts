/** Somebody's devices: one alone, or two with one account. */
import { Device, type Owned } from '../device/device';
import { OTHER } from '../device/bundle';
import type { Network } from '../device/line';
import type { Life, Visit } from '../person/life';
import type { Accounts } from '../world/accounts';
import { SeededRandom } from './seeded-random';
import type { Clock } from './clock';

const ACCOUNT = /\/v1\/(?:me|sync|auth)\b/;
const EXCHANGERS = /\/v1\/fx\/rate\b/;
const REFUSAL = { status: 500, text: '{"error":"Internal","code":"internal"}' };

/** A change is up after so long, and on the other device. */
const SYNCED_MS = 30_000;
const HOUR = 3_600_000;

export class Household {
  readonly devices: readonly Device[];
  /** What was done there hasn't left it yet. */
  private readonly unsent = new Set<Device>();
  /** Since they last met the account another one has done something. */
  private readonly behind = new Set<Device>();
  /** The account refuses this one. */
  private alone: Device | undefined;
  /** Those that it refused since they were taken up: they rest from it for a while. */
  private readonly refused = new Set<Device>();

  private readonly meet: Life['meet'];
  private readonly roubles: Life['roubles'];

  constructor(
    private readonly clock: Clock,
    { devices, meet, seed, roubles }: Pick<Life, 'devices' | 'meet' | 'seed' | 'roubles'>,
    owned: Omit<Owned, 'clock' | 'chance'>,
    /** The exchangers have told a device their rate. */
    heard: (device: Device) => void,
  ) {
    this.meet = meet;
    this.roubles = roubles;
    this.devices = Array.from({ length: devices }, (_, i) => {
      const network: Network = async (asked) => {
        if (!ACCOUNT.test(asked.url)) {
          const answer = await owned.network(asked);
          if (EXCHANGERS.test(asked.url) && /"sell":\{/.test(answer.text)) heard(device);
          return answer;
        }
        const answer = this.alone === device ? REFUSAL : await owned.network(asked).catch(() => null);
        if (!answer || answer.status >= 500) this.refused.add(device);
        if (!answer) throw new TypeError('Failed to fetch');
        return answer;
      };
      const home = i > 0 ? OTHER : undefined;
      const device = new Device({ ...owned, clock, chance: new SeededRandom(seed + i / 2).next, network, home });
      return device;
    });
  }

  /** Answers the devices that there are before the first visit. */
  async begin(accounts: Accounts | null): Promise<readonly Device[]> {
    const begun = this.meet === 'bare' ? this.devices : this.devices.slice(0, 1);
    for (const device of begun) await this.start(device, this.meet === 'strangers' ? null : accounts);
    return begun;
  }

  /** Where there is one account, the first visits may be those to one device alone. */
  early(visit: Visit, place: number): Visit {
    const alone = { later: 1, bare: 0, strangers: 2 }[this.meet] > place;
    return alone ? { ...visit, device: place ? 1 : 0, both: false, offline: false, alone: false } : visit;
  }

  private isStranger(place: number): boolean {
    return this.meet === 'strangers' && place === 1 && this.devices.length > 1;
  }

  /** Answers whether the visit is to a new device that knows nothing of what was before. */
  async beginStranger(place: number): Promise<boolean> {
    const isStranger = this.isStranger(place);
    if (isStranger && this.devices[1]) await this.start(this.devices[1], null);
    return isStranger;
  }

  /** After a visit the devices may come together. Where both had entries, it answers whose are left, and which were put aside. */
  async meetAfter(place: number, accounts: Accounts | null): Promise<{ left: 0 | 1; aside: string[] } | null> {
    const [one, other] = this.devices;
    if (!accounts || !one || !other) return null;
    if (this.meet === 'later' && place === 0) await this.start(other, accounts);
    if (!this.isStranger(place)) return null;
    await one.look();
    await this.signIn(one, accounts);
    await other.look();
    // Whether both tell of the same money only the person knows.
    const isAsked = (await this.signIn(other, accounts)) === 'ask';
    const left = isAsked && new SeededRandom(this.clock.now).is(0.5) ? 1 : 0;
    if (isAsked) await this.insist(() => other.app.keep(left ? 'device' : 'account'));
    await this.clock.pass(SYNCED_MS);
    const aside = await this.clock.during(other.app.idsAside());
    await this.leave(this.devices, false);
    return { left, aside };
  }

  /** Whoever is told that the server can't do it now tries again later. */
  private async insist(act: () => Promise<void>): Promise<void> {
    while (
      await this.clock.during(act()).then(
        () => false,
        () => true,
      )
    )
      await this.clock.pass(HOUR);
  }

  private async signIn(device: Device, accounts: Accounts): Promise<string> {
    const { answer, key } = await accounts.signIn();
    const outcome = await this.clock.during(device.app.signIn(answer, key)).catch(() => null);
    await this.clock.pass(SYNCED_MS);
    if (outcome) return outcome;
    // The server didn't take the diary: the app sends it by itself once it does.
    const cloud = (): { rev?: number; conflict?: unknown } => device.app.QZ.cloud?.status() ?? {};
    while (!cloud().rev && !cloud().conflict) await this.clock.pass(HOUR);
    return cloud().conflict ? 'ask' : 'none';
  }

  /** A new device with the account, if there is one. */
  private async start(device: Device, accounts: Accounts | null): Promise<void> {
    await device.look();
    device.app.watchNothing();
    if (this.roubles !== 'exchangers') device.app.countRoublesBy(this.roubles);
    await this.clock.pass(2000);
    if (accounts) await this.signIn(device, accounts);
    device.close();
  }

  /** Those that are taken up in a visit, the one that it is about first. */
  async take({ device: which, both, offline = false, alone, zone, lineAfter = 0 }: Visit): Promise<Device[]> {
    const own = this.devices[which] ?? this.devices[0];
    const taken = this.devices.filter((device) => device === own || both).toSorted((a) => (a === own ? -1 : 1));
    for (const device of taken) {
      if (zone) for (const one of this.devices) one.zone = zone;
      device.connect(!offline && lineAfter === 0);
      this.refused.delete(device);
      this.alone = alone ? device : undefined;
      await device.look();
    }
    await this.clock.pass(lineAfter * 1000);
    for (const device of taken) device.connect(!offline);
    return taken;
  }

  /** The server ends a session that nobody has used for half a year: the person signs in once more. */
  async signInAgain(taken: readonly Device[], accounts: Accounts): Promise<void> {
    for (const device of taken) {
      const { server } = device.app.QZ;
      const isOver = !server?.signedIn() && server?.account().former;
      if (isOver && device.online && device !== this.alone) await this.signIn(device, accounts);
    }
  }

  /** An entry that waits on one device mustn't be changed on another: nobody could tell which change was the last. */
  mayChange(device: Device): boolean {
    const isApart = !device.online || this.alone === device || this.refused.has(device);
    return [...this.unsent].every((other) => other === device) && !(isApart && this.behind.has(device));
  }

  acted(device: Device): void {
    this.unsent.add(device);
    for (const other of this.devices) if (other !== device) this.behind.add(other);
  }

  /** Answers those of the devices that must know everything by now. */
  async settle(taken: readonly Device[]): Promise<Device[]> {
    if (this.devices.length === 1) return [...taken];
    await this.clock.pass(SYNCED_MS);
    for (const device of taken) {
      // By itself it may have closed days, with less than the other one knows.
      if (this.refused.has(device)) this.unsent.add(device);
      else if (device.online) this.unsent.delete(device);
    }
    if (this.unsent.size > 0) return [];
    const together = taken.filter(({ online }) => online);
    for (const device of together) this.behind.delete(device);
    return together;
  }

  async leave(taken: readonly Device[], sleeps: boolean): Promise<void> {
    for (const device of taken) {
      if (sleeps) await device.sleep();
      else device.close();
    }
  }
}
