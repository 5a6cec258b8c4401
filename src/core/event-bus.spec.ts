import { ErrorHandler } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EventBus } from './event-bus.ts';

it('reports a failing handler and still tells the others, but not those that stopped listening', () => {
  const handleError = vi.fn();
  TestBed.overrideProvider(ErrorHandler, { useValue: { handleError } });
  const bus = TestBed.inject(EventBus);
  const heard: string[] = [];
  bus.subscribe('user:loggedout', () => JSON.parse('{') as unknown);
  bus.subscribe('user:loggedout', () => heard.push('gone'))();
  bus.subscribe('user:loggedout', () => heard.push('here'));

  bus.publish('user:loggedout');

  expect(heard).toEqual(['here']);
  expect(handleError).toHaveBeenCalledOnce();
});
