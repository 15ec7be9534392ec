import type { ServiceConnection } from '../trust/http';
import { BaseObject } from './baseObject';

export class ConnectionSettings extends BaseObject {
  Address = '';
  /** "host:port", with or without "http://" before it. */
  ProxyAddress = '';
  ProxyUserName = '';
  ProxyPassword = '';
  /** 1: login with user name and password. Any other value: no login. */
  ProxyAuthType = 0;
  AuthType = 0;
  UserName = '';
  Password = '';

  constructor() {
    super({});
  }
}

const LOGIN = 1;

/** Converts the settings to the form that `sendRequest` takes. Undefined without an address. */
export function connectionOf(settings: ConnectionSettings | undefined): ServiceConnection | undefined {
  if (!settings?.Address.trim()) return undefined;
  const { ProxyAddress, ProxyAuthType, ProxyUserName, ProxyPassword, AuthType, UserName, Password } =
    settings;
  const proxyLogin = ProxyAuthType === LOGIN ? { user: ProxyUserName, password: ProxyPassword } : {};
  return {
    url: settings.Address.trim(),
    ...(ProxyAddress.trim() && { proxy: { address: ProxyAddress, ...proxyLogin } }),
    ...(AuthType === LOGIN && { login: { user: UserName, password: Password } }),
  };
}
